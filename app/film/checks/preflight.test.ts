import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Loose, Project, Shot } from '../../project/records.ts';
import { checkShots, preflightHint } from './preflight.ts';

const project: Loose<Project> = {
  characters: [
    { id: 'c1', name: 'Mara', description: 'tall, domino mask, no helmet', references: ['mara.jpg'] },
    { id: 'c2', name: 'Tom', description: 'domino mask', references: [] },
    { id: 'c3', name: 'Ute', description: 'Helmet, long beard', references: ['ute.jpg'] },
  ],
  locations: [
    { id: 'l1', name: 'Car cabin' },
    { id: 'l2', name: 'Main street' },
    { id: 'l3', name: 'Kitchen', description: 'warm, innen' },
    { id: 'l4', name: 'Innenhof' },
  ],
};

const codesOf = (shot: Loose<Shot>): string[] => checkShots(project, [shot]).findings.map(({ code }) => code);

test('a prompt that contradicts the sheet of a photographed character is found', () => {
  const cases: [string, string[], [string, string][]][] = [
    ['She adjusts her GLASSES', ['c1'], [['glasses', 'eye-mask']]],
    ['She adjusts her glasses', ['mara', 'c1', 'nobody'], [['glasses', 'eye-mask'], ['glasses', 'eye-mask']]],
    ['He adjusts his glasses', ['c2'], []],
    ['Glasses over the Maske', ['c1'], []],
    ['A helmet on her head', ['c1'], [['helmet', 'bare head']]],
    ['With no helmet', ['c3'], []],
    ['Clean-shaven, with a helmet', ['c3'], [['clean-shaven', 'beard']]],
  ];
  for (const [desc, characters, conflicts] of cases) {
    const { findings } = checkShots(project, [{ code: 'A1', desc, characters }]);
    assert.deepEqual(
      findings.map(({ text }) => [...text.matchAll(/„(.+?)"/g)].map((quoted) => quoted[1])),
      conflicts,
      desc,
    );
  }
});

test('an interior needs a location that is one, unless we look out of it', () => {
  const cases: [Loose<Shot>, string[]][] = [
    [{ story: 'Over the dashboard' }, ['innen_ohne_ort']],
    [{ story: 'Over the dashboard', view: 'pov' }, []],
    [{ story: 'POV over the dashboard' }, []],
    [{ story: 'Two POVs over the dashboard' }, ['innen_ohne_ort']],
    [{ story: 'Im FUSSRAUM', locationId: 'deleted' }, ['innen_ohne_ort']],
    [{ story: 'Im Fußraum', locationId: 'l1' }, []],
    [{ story: 'Im Fußraum', locationId: 'l2' }, ['innen_falscher_ort']],
    [{ story: 'Im Fußraum', locationId: 'l3' }, []],
    [{ story: 'Im Fußraum', locationId: 'l4' }, ['innen_falscher_ort']],
    [{ story: 'On the road', locationId: 'l2' }, []],
  ];
  for (const [shot, codes] of cases) assert.deepEqual(codesOf({ desc: 'x', ...shot }), codes, JSON.stringify(shot));
});

test('a shot needs words, staging or a sketch', () => {
  assert.deepEqual(codesOf({ desc: ' ', references: ['', ' '] }), ['leerer_prompt']);
  assert.deepEqual(codesOf({ references: ['sketch.png'] }), []);
  assert.deepEqual(codesOf({ blocking: 'Ann left, Ben right' }), []);
});

test('incomplete data is checked as far as it goes, and the hint counts what is certain', () => {
  const broken = { characters: 'Mara', locations: [null] } as unknown as Project;
  const result = checkShots(broken, [{ id: 's1', desc: 'x' }, null, { characters: null }]);
  assert.deepEqual(
    { ...result, findings: result.findings.map(({ shot, level }) => [shot, level]) },
    { findings: [['?', 'hoch']], hoch: 1, warn: 0, geprueft: 3 },
  );
  assert.match(preflightHint(result), /^CHECKED BEFORE SPENDING.* Certain, not a guess: 1 — fix those first\. None of/);
  assert.equal(preflightHint(checkShots(null, null)), '');
});
