/*
 * Checks the three-way merge of a film: `base` is what both sides started from, `board` the page's
 * film, `disk` the other side's. Each test is a table of cases that runs through
 * mergeConcurrentProject. Three of the four also cover films in which only the page's changes are
 * left: the first brings packed changes into the disk's film, the two about pictures merge what
 * packUnsaved kept. The outcome must be the same on either way.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { film, written } from '../../test/support/filmNotation.ts';
import type { BoardProject } from '../src/js/board/state.ts';
import { repairAnchors, snapshotMainLines } from './film-order.ts';
import { mergeConcurrentProject } from './merge.ts';
import { snapshot } from './snapshot.ts';
import { separateTwins } from './twins.ts';
import { packChanges, packUnsaved, takeChanges } from './unsaved.ts';

test('the work of both sides on the film comes together', () => {
  // A bar parts layers, a double bar acts; after a shot's number come its words, then its still.
  // In 'sorted here, added there' the page's order 3 1 2 holds and the new 4 goes last; in 'added
  // there between, and here at the end' nobody sorted, so 3 keeps its place before 2 and the
  // result is 1 3 2 4.
  const cases: [what: string, base: string, board: string, disk: string, merged: string][] = [
    ['each changes another field', 'A 1 2', 'A 1:text 2', 'A 1::still 2::still', 'A 1:text:still 2::still'],
    ['both change one field', 'A 1', 'A 1:mine', 'A 1:theirs', 'A 1:mine'],
    ['moved here, a new still there', 'A 1 2 | B', 'A 1 | B 2', 'A 1 2::still | B', 'A 1 | B 2::still'],
    ['moved there, new words here', 'A 1 2 | B', 'A 1 2:text | B', 'A 1 | B 2', 'A 1 | B 2:text'],
    ['moved by both', 'A 1 | B | C', 'A | B 1 | C', 'A | B | C 1', 'A | B 1 | C'],
    ['deleted here while its still was made', 'A 1 2', 'A 1', 'A 1 2::still', 'A 1'],
    ['deleted there, untouched here', 'A 1 2', 'A 1:text 2', 'A 1', 'A 1:text'],
    ['deleted there, changed here', 'A 1 2', 'A 1 2:text', 'A 1', 'A 1 2:text'],
    ['added by both', 'A 1', 'A 1 2', 'A 1 3', 'A 1 2 3'],
    ['sorted there, new words here', 'A 1 2 3', 'A 1 2:text 3', 'A 3 2 1', 'A 3 2:text 1'],
    ['sorted here, added there', 'A 1 2 3', 'A 3 1 2', 'A 1 4 2 3', 'A 3 1 2 4'],
    ['moved there into a layer deleted here', 'A 1 | B 2', 'A 1', 'A | B 2 1', 'A 1'],
    ['moved here into a layer deleted there', 'A 1 | B 2', 'A | B 2 1', 'A 1', 'A | B 1'],
    ['moved there into a new layer of an act deleted here', 'A 1 2 || C 3', 'A 1 2', 'A 1 || C 3 | D 2', 'A 1 2'],
    ['added there between, and here at the end', 'A 1 2', 'A 1 2 4', 'A 1 3 2', 'A 1 3 2 4'],
    ['sorted there, added here', 'A 1 2 3', 'A 1 4 2 3', 'A 3 2 1', 'A 3 2 1 4'],
    ['a layer deleted there, with new words here', 'A 1 | B 2 3', 'A 1 | B 2 3:text', 'A 1', 'A 1 | B 3:text'],
    ['two shots with one id', 'A 1:a 1:b', 'A 1:a 1:b 2', 'A 1:a 1:b:still', 'A 1:a 1:b:still 2'],
  ];
  for (const [what, base, board, disk, merged] of cases) {
    assert.equal(written(mergeConcurrentProject(film(base), film(board), film(disk))), merged, what);
    // The same, where the board sends only its changes.
    const before = snapshot(film(base));
    // takeChanges alters the film it is given, so it gets a fresh one. The expected film is passed
    // through separateTwins and repairAnchors first, because the plain merge does neither and the
    // two results would differ in more than the merging.
    const [brought, whole] = [film(disk), film(merged)];
    takeChanges(packChanges(before, snapshot(film(board), before)), brought);
    separateTwins(whole.acts);
    repairAnchors(whole.acts, snapshotMainLines(before.acts));
    assert.equal(written(brought), written(whole), `${what}, brought into the film`);
  }
});

test('what only the page knows of a shot does not bring it back', () => {
  const [base, board, disk] = [film('A 1 2'), film('A 1:text 2'), film('A 1')];
  // These fields are skipped when records are compared, so shot 2 counts as untouched here and its
  // deletion on the disk holds. Were they compared, the shot would count as changed and stay.
  Object.assign(board.acts[0]!.layers[0]!.shots[1]!, { num: '02', _cv: 1, _thumb: '.thumbs/2.jpg' });
  assert.equal(written(mergeConcurrentProject(base, board, disk)), 'A 1:text');
});

test('lists of records are merged entry by entry, everything else is taken whole', () => {
  const mara = { id: 'mara', name: 'Mara', color: 'red' };
  const jonas = { id: 'jonas', name: 'Jonas' };
  // Entries are matched by name, which for versions is their path. A list of plain strings has no
  // names, and a list missing from the base has nothing to compare with, so in both the page's
  // list is taken whole.
  const cases: [what: string, base: unknown, board: unknown, disk: unknown, merged: unknown][] = [
    ['records', [mara], [{ ...mara, name: 'Mary' }], [{ ...mara, color: 'blue' }, jonas], [{ ...mara, name: 'Mary', color: 'blue' }, jonas]],
    ['versions', [{ path: 'a' }], [{ path: 'a' }, { path: 'dropped' }], [{ path: 'a' }, { path: 'paid' }], [{ path: 'a' }, { path: 'dropped' }, { path: 'paid' }]],
    ['plain lists', ['a'], ['a', 'b'], ['a', 'c'], ['a', 'b']],
    ['a list both made', undefined, [mara], [jonas], [mara]],
    ['a record in a record', { look: { a: 1, b: 1 } }, { look: { a: 2, b: 1 } }, { look: { a: 1, b: 2 } }, { look: { a: 2, b: 2 } }],
    ['a removed field', { a: 1, b: 1 }, { b: 1 }, { a: 1, b: 2 }, { b: 2 }],
  ];
  // With no acts, the outcome rests on how the one field `value` is merged.
  const project = (value: unknown) => ({ name: 'Film', value, acts: [] }) as unknown as BoardProject;
  for (const [what, base, board, disk, merged] of cases) {
    assert.deepEqual(mergeConcurrentProject(project(base), project(board), project(disk)), project(merged), what);
  }
});

test('a shot that still has its picture does not count as missing', () => {
  type State = [src: string, status: string];
  // In the first case the page alone changed `src`, so its picture is shown. The status by itself
  // would become 'missing', as only the disk changed it, and is then replaced by the 'generated'
  // that belongs to edited.jpg. In the last case both show a.jpg, so no side gives the picture and
  // the 'missing' set by hand stays.
  const cases: [what: string, base: State, board: State, disk: State, merged: State][] = [
    ['a step back to no picture, after the picture was changed', ['a.jpg', 'generated'], ['edited.jpg', 'generated'], ['', 'missing'], ['edited.jpg', 'generated']],
    ['a picture here, deleted there', ['a.jpg', 'generated'], ['b.jpg', 'generated'], ['', 'missing'], ['b.jpg', 'generated']],
    ['approved there with its old picture, another one here', ['a.jpg', 'generated'], ['b.jpg', 'generated'], ['a.jpg', 'approved'], ['b.jpg', 'approved']],
    ['a picture taken out here, untouched there', ['a.jpg', 'generated'], ['', 'missing'], ['a.jpg', 'generated'], ['', 'missing']],
    ['the same picture, called missing by hand', ['a.jpg', 'generated'], ['a.jpg', 'missing'], ['a.jpg', 'generated'], ['a.jpg', 'missing']],
  ];
  const showing = ([src, status]: State, desc = ''): BoardProject => {
    const shown = film(`A 1:${desc}`);
    Object.assign(shown.acts[0]!.layers[0]!.shots[0]!, { src, status });
    return shown;
  };
  for (const [what, base, board, disk, merged] of cases) {
    // The word 'new' makes the disk differ from the base in every case. Without it the last two
    // would return the page's film at once and never reach the merge of single fields.
    assert.deepEqual(mergeConcurrentProject(showing(base), showing(board), showing(disk, 'new')), showing(merged, 'new'), what);
    const states = [base, board].map((shown) => snapshot(showing(shown)));
    const unsaved = JSON.parse(packUnsaved([states[0]!, snapshot(states[1]!, states[0]!)])) as [BoardProject, BoardProject][];
    // Where nothing was kept aside, the direct merge above is the whole check.
    if (unsaved.length) assert.deepEqual(mergeConcurrentProject(...unsaved[0]!, showing(disk, 'new')), showing(merged, 'new'), `${what}, kept aside`);
  }
});

test('a picture stands with its own clip, whoever changed what', () => {
  type Shown = [src: string, srcLast?: string, model?: string, video?: string];
  const still: Shown = ['a.jpg', 'a end.jpg', 'One', ''];
  const clip: Shown = ['a.jpg', 'a end.jpg', 'One', 'a.mp4'];
  const other: Shown = ['b.jpg', '', 'Two', ''];
  const moving: Shown = ['b.jpg', '', 'Two', 'b.mp4'];
  // Where the sides show different pictures, one side gives all fields of the picture: in the
  // third case the page's b.jpg keeps 'a end.jpg' and 'One', though the disk changed both. Where
  // `src` is the same, each field is merged by itself, so the last case joins the disk's new.jpg
  // with the page's a.mp4.
  const cases: [what: string, base: Shown, board: Shown, disk: Shown, merged: Shown][] = [
    ['a clip here, another picture there', still, clip, other, other],
    ['another picture here, a clip there', still, other, clip, other],
    ['a picture here with the old end frame and model', clip, ['b.jpg', 'a end.jpg', 'One', ''], ['a.jpg', '', 'Two', 'new.mp4'], ['b.jpg', 'a end.jpg', 'One', '']],
    ['other pictures on both sides', clip, other, ['c.jpg', 'c end.jpg', 'Three', 'c.mp4'], other],
    ['the same picture on both sides, with a clip there', still, other, moving, moving],
    ['a clip here, an end frame there', still, clip, ['a.jpg', 'new.jpg', 'One', ''], ['a.jpg', 'new.jpg', 'One', 'a.mp4']],
  ];
  const showing = ([src, srcLast, model, video]: Shown, desc = ''): BoardProject => {
    const shown = film(`A 1:${desc}`);
    Object.assign(shown.acts[0]!.layers[0]!.shots[0]!, { src, srcLast, model, video });
    return shown;
  };
  for (const [what, base, board, disk, merged] of cases) {
    assert.deepEqual(mergeConcurrentProject(showing(base), showing(board), showing(disk, 'new')), showing(merged, 'new'), what);
    // Kept aside by a page that crashed, only what it changed is left of its film.
    const states = [base, board].map((shown) => snapshot(showing(shown)));
    const unsaved = JSON.parse(packUnsaved([states[0]!, snapshot(states[1]!, states[0]!)])) as [BoardProject, BoardProject][];
    assert.deepEqual(mergeConcurrentProject(...unsaved[0]!, showing(disk, 'new')), showing(merged, 'new'), `${what}, kept aside`);
  }
});
