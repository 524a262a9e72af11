import assert from 'node:assert/strict';
import { test } from 'node:test';
import { labelOf, nameOf, numberOf } from './shotNames.ts';

test('a shot goes by what a person called it, wherever it shows', () => {
  const cases: [code: string, desc: string, label: string, name: string, number: string][] = [
    ['S06', 'Door opens, slowly. Wind.', 'S06 · DOOR OPENS, SLOWLY', 'DOOR OPENS', 'S06'],
    ['', '', 'S03', '', '03'],
    ['3A-ALT', '3a-alt', '3A-ALT', '3A-ALT', '03'],
    ['', 'A man walks along the endless railway line', 'S03 · A MAN WALKS ALONG THE ENDLESS…', 'A MAN WALKS ALONG THE END…', '03'],
    ['S01 · BELL CU', 'Bell', 'S01 · BELL CU · BELL', 'BELL', '03'],
    ['', 'Somebody crosses the river by boat', 'S03 · SOMEBODY CROSSES THE RIVER BY…', 'SOMEBODY CROSSES THE RIVE…', '03'],
    ['https://x.test/a.png', 'Snow', 'S03 · SNOW', 'SNOW', '03'],
    ['render_20240117_v2', 'Snow', 'S03 · SNOW', 'SNOW', '03'],
    ['take__2', '', 'S03', '', '03'],
    ['a code that nobody could ever read', '', 'S03', '', '03'],
  ];
  for (const [code, desc, ...names] of cases) {
    const shot = { code, desc };
    assert.deepEqual([labelOf(shot, 2), nameOf(shot), numberOf(shot, 2)], names);
  }
});
