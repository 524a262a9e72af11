import assert from 'node:assert/strict';
import { test } from 'node:test';
import { placeTip, splitKeys } from './tipRules.ts';

test('keys are told from the text of a tip', () => {
  const cases = [
    ['Undo [Ctrl+Z]', 'Undo', 'Ctrl+Z'],
    ['[⟳] ', '', '⟳'],
    ['Cut [now] or later [C]', 'Cut', 'now] or later [C'],
    ['Shots [12] in all', 'Shots [12] in all', ''],
    ['Nothing []', 'Nothing []', ''],
  ];
  for (const [text, label, keys] of cases) assert.deepEqual(splitKeys(text!), { label, keys });
});

test('a tip stays inside the window', () => {
  const tip = { width: 100, height: 30 };
  const at = (left: number, top: number) => placeTip({ left, top, bottom: top + 20, width: 40 }, tip, 800);
  assert.deepEqual(at(400, 300), { place: 'top', left: 370, top: 260, arrow: 50 });
  assert.deepEqual(at(0, 47), { place: 'bottom', left: 8, top: 77, arrow: 12 });
  assert.deepEqual(at(770, 48), { place: 'top', left: 692, top: 8, arrow: 98 });
});
