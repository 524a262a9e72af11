import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOf, given } from '../../test/support/edits.ts';
import { boardShots } from '../project/boardOrder.ts';
import { normalizeProject } from '../project/normalForm/index.ts';
import { applyShotCodes } from './codes.ts';
import { addCodedShots, addShots, deleteShots, slotMutate } from './slots.ts';
import { selectedShots } from './views/selection.ts';

const film = () => {
  const project = filmOf([{ id: 'a', code: 'S01' }, { id: 'b', code: 'S02' }, { id: 'c', code: 'S03' }]);
  const [main] = project.acts[0]!.layers;
  project.acts[0]!.layers.push({ ...main!, id: 'inserts', shots: [{ ...main!.shots[0]!, id: 'i', code: 'I1', insertAfter: 'b' }] });
  return project;
};
const codes = (project: ReturnType<typeof film>) => boardShots(project).map(({ code }) => code).join(' ');

test('inserts whose shot is deleted play behind its neighbour', () => {
  const project = film();
  assert.equal(deleteShots(project, { shots: ['s02'] }, given()).reAnchored, 1);
  assert.equal(boardShots(project).at(-1)!.insertAfter, 'a');
  assert.equal(deleteShots(project, { shots: ['S03'] }, given()).reAnchored, undefined);
});

test('a copy that kept its code is told apart from the original by the names that lists give', () => {
  const project = filmOf([{ id: 'a', code: 'S01' }, { id: 'copy', code: 'S01' }, { id: 'blank', code: '' }]);
  const { shots } = selectedShots(project, {}, { selectedShotIds: ['copy'] });
  assert.deepEqual(shots.map(({ code, shownCode }) => [code, shownCode]), [['copy', 'S01']]);
  const done = deleteShots(project, { shots: shots.map(({ code }) => code) }, given());
  assert.deepEqual([done.deleted, boardShots(project).map(({ id }) => id)], [[{ id: 'copy', code: 'copy', shownCode: 'S01' }], ['a', 'blank']]);
});

test('a film whose inserts can’t be kept is not to be saved', () => {
  const breaking = slotMutate('importing images', (project) => {
    project.acts[0]!.layers[1]!.shots = [null!];
    return { ok: true };
  });
  assert.match(breaking(film(), {}, given()).error ?? '', /^Refused to save: the insert anchors could not be repaired after importing images \(/);
});

test('new shots are described in English unless the user wants it otherwise', () => {
  const desc = 'Die Frau steht auf der Brücke und wartet';
  const project = film();
  assert.match(String(addShots(project, { shots: ['X', { code: 'S04', desc }, { desc, lang: 'de' }] }, given()).error), /^Not added: 1 shot/);
  assert.equal(codes(project), codes(film()));
  assert.deepEqual(addShots(project, { shots: [{ code: 's01', desc }], lang: 'DE' }, given()).codes, ['s01_2']);
});

test('new shots may show only who is there, and who is not is told', () => {
  const project = filmOf([], { characters: [{ id: 'm', name: 'Mara' }, { id: 'h', name: 'Hanna Berg' }] });
  const added = addShots(project, { shots: ['X', { characters: ['mara', 'Noor', 'Berg'] }] }, given());
  assert.deepEqual(added.unknownCharacters, ['Noor', 'Berg']);
  assert.deepEqual(boardShots(normalizeProject(project)).map(({ characters }) => characters), [[], ['m', 'Noor']]);
});

test('whoever asks for codes gets exactly those, or nothing', () => {
  const cases: [shots: unknown[], why: RegExp][] = [
    [['C1', { code: 'c1' }], /^The code "c1" appears twice in this call\. Nothing was created\.$/],
    [['s01'], /^A shot code "s01" already exists/],
    [[{ code: 'A' }], /^A shot id "A" already exists/],
    [['a/b'], /not allowed \(\/ \\ : \* \? " < > \| or a control character\)\. Nothing/],
    [['x'.repeat(41)], /^The code "x{40}…" is longer than 40/],
    [[' X'], /leading\/trailing spaces/],
  ];
  for (const [shots, why] of cases) {
    const project = film();
    assert.match(String(addCodedShots(project, { shots }, given()).error), why);
    assert.deepEqual(project, film());
  }
  assert.deepEqual(addCodedShots(film(), { shots: ['C1', {}] }, given()).codes, ['C1', 'NEW SHOT']);
});

test('shots get new codes all at once, or none', () => {
  const project = film();
  const answer = applyShotCodes(project, { renames: [{ shot: 's01', code: 'S02' }, { shot: 'b', code: 'S01' }, { shot: 'S03', code: 'S03' }] }, given());
  assert.deepEqual([answer.changed, codes(project)], [2, 'S02 S01 S03 I1']);
  const refusals: [object, RegExp][] = [
    [{}, /^Pass `shot` \+ `code`/],
    [{ shot: 'S01', code: 's02' }, /^The code "S02" would then belong to two shots|^The code "s02" would then/],
    [{ shot: 'S01', code: 'B' }, /^The code "B" is the id of another shot/],
    [{ shot: 'S01', code: '' }, /^S01: A shot code must not be blank\. Nothing changed\.$/],
    [{ renames: [{ shot: 'S03', code: 'X' }, { shot: 'c', code: 'Y' }] }, /^Shot "c" is renamed twice/],
    [{ renames: [{ shot: 'S03', code: 'X' }, { shot: 'S9', code: 'Y' }] }, /^No shot with code\/id "S9"/],
  ];
  for (const [input, why] of refusals) {
    const untouched = film();
    assert.match(String(applyShotCodes(untouched, { ...input }, given()).error), why);
    assert.deepEqual(untouched, film());
  }
});
