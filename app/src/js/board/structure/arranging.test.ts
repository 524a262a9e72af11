import assert from 'node:assert/strict';
import { test } from 'node:test';
import { film, written } from '../../../../../test/support/filmNotation.ts';
import { copyShots, moveShots, moveWithin, removeShots } from './arranging.ts';
import type { BoardLayer, BoardProject } from '../state.ts';

const layerOf = ({ acts }: BoardProject, id: string): BoardLayer =>
  acts.flatMap(({ layers }) => layers).find((layer) => layer.id === id)!;

test('shots change places, and inserts keep theirs in the film', () => {
  const cases: [what: string, before: string, moved: string, to: string, next: string, after: string, kept: number][] = [
    ['forward in its layer', 'A 1 2 3', '1', 'A', '3', 'A 2 1 3', 0],
    ['several to the end', 'A 1 2 3 4', '3 1', 'A', '', 'A 2 4 1 3', 0],
    ['of two layers before a third shot', 'A 1 2 | B 3>1 4 | C 5>2 6', '2 3 4', 'C', '6', 'A 1 | B | C 5>1 2>1 3>1 4 6', 2],
    ['off the main line with its insert', 'A 1 2 3 | B 4>2', '2', 'B', '', 'A 1 3 | B 4>1 2>1', 2],
    ['the first of the main line', 'A 1 2 | B 3>1', '1', 'B', '3', 'A 2 | B 1 3>2', 1],
    ['an insert onto the main line', 'A 1 2 | B 3>2', '3', 'A', '2', 'A 1 3 2 | B', 0],
    ['an insert into another act', 'A 1 | B 2>1 || C 3 | D', '2', 'D', '', 'A 1 | B || C 3 | D 2', 0],
    ['beside an insert whose shot is on no main line', 'A 1 2 | B 3>9', '2', 'A', '1', 'A 2 1 | B 3>9', 0],
  ];
  for (const [what, before, moved, to, next, after, kept] of cases) {
    const project = film(before);
    assert.equal(moveShots(project.acts, new Set(moved.split(' ')), layerOf(project, to), next), kept, what);
    assert.equal(written(project), after, what);
  }
});

test('inserts of deleted shots play after the nearest one left', () => {
  const project = film('A 1 2 3 | B 4>2 5>3 6');
  assert.deepEqual(removeShots(project.acts, new Set(['2', '6', 'gone'])), { removed: 2, reanchored: 1 });
  assert.equal(written(project), 'A 1 3 | B 4>1 5>3');
});

test('a copy plays beside its original where it can', () => {
  const cases: [what: string, film: string, original: string, from: string, to: string, anchor: string][] = [
    ['main line to an insert layer', 'A 1 2 | B', '1', 'A', 'B', '1'],
    ['insert layer to insert layer', 'A 1 | B 2>1 | C', '2', 'B', 'C', '1'],
    ['insert to the main line', 'A 1 | B 2>1', '2', 'B', 'A', ''],
    ['into another act', 'A 1 | B || C 3 | D', '1', 'A', 'D', ''],
  ];
  for (const [what, text, id, from, to, anchor] of cases) {
    const project = film(text);
    const original = layerOf(project, from).shots.find((shot) => shot.id === id)!;
    original.versions = [{ path: 'a.jpg', ts: 0, kind: 'gen', model: '' }];
    copyShots(project.acts, [original], layerOf(project, to));
    const copy = layerOf(project, to).shots.at(-1)!;
    assert.notEqual(copy.id, id, what);
    assert.deepEqual(copy, { ...original, id: copy.id, insertAfter: anchor }, what);
    assert.notEqual(copy.versions, original.versions, 'a history of its own');
  }
});

test('a moment that is copied whole becomes another one, and a copy of one of its angles stays in it', () => {
  const cases: [copied: string, moments: string][] = [['1 2', 'a a b - | c c'], ['1', 'a a b - | a'], ['3 4', 'a a b - | c -']];
  for (const [copied, expected] of cases) {
    const project = film('A 1 2 3 4 | B');
    const [main, others] = ['A', 'B'].map((id) => layerOf(project, id).shots);
    ['a', 'a', 'b'].forEach((beatId, index) => (main![index]!.beatId = beatId));
    copyShots(project.acts, main!.filter(({ id }) => copied.includes(id)), layerOf(project, 'B'));
    const named = (beatId = '-'): string => (beatId.length > 1 ? 'c' : beatId);
    assert.equal([main!, others!].map((shots) => shots.map(({ beatId }) => named(beatId)).join(' ')).join(' | '), expected);
    assert.equal(new Set(others!.map(({ beatId }) => beatId)).size, expected.endsWith('-') ? 2 : 1);
  }
});

test('acts and layers change places', () => {
  const { acts: [act] } = film('A 1 | B 2 | C 3');
  const order = (): string => act!.layers.map(({ id }) => id).join('');
  assert.equal(moveWithin(act!.layers, 'C', 'A'), true);
  assert.equal(order(), 'CAB');
  assert.equal(moveWithin(act!.layers, 'C'), true);
  assert.equal(moveWithin(act!.layers, 'gone', 'A'), false);
  assert.equal(order(), 'ABC');
});
