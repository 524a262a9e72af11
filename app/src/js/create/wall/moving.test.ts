/*
 * Checks `moveBehind` and `hangOn` by writing films in a short notation, changing them and
 * comparing what is written back. `|` parts the layers of an act, `||` parts the acts, and `3>1`
 * is an insert 3 that hangs on shot 1. Both functions change the acts in place, so the helper
 * reads the result from the same object it passed in.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { film, written } from '../../../../../test/support/filmNotation.ts';
import { keepingInserts } from '../../../../project/shotSlots/taking.ts';
import { hangOn, moveBehind } from './moving.ts';

type Move = (film: Parameters<typeof moveBehind>[0], ids: ReadonlySet<string>, target: string) => unknown;

function moved(move: Move, before: string, ids: string, target: string): string {
  const { acts } = film(before);
  // Layers of different acts are matched by `lt`, so B of one act must carry the same `lt` as B of
  // the next.
  for (const { layers } of acts) for (const layer of layers) layer.lt = layer.id;
  const { answer } = keepingInserts({ acts }, () => move({ acts }, new Set(ids.split(' ')), target));
  return typeof answer === 'object' ? (answer as { error: string }).error : written({ acts } as ReturnType<typeof film>);
}

test('shots go behind another in the order of the board, with the inserts that hang on them', () => {
  // Ids `4 2` still land as `2 4`, because the board decides the order. When 2 changes acts, its
  // insert 3 follows, while 4 stays with shot 1.
  const cases: [what: string, before: string, ids: string, target: string, after: string][] = [
    ['from different places', 'A 1 2 3 4 | B 5>2', '4 2', '1', 'A 1 2 4 3 | B 5>2'],
    ['into another act', 'A 1 2 | B 3>2 4>1 || A 5 | B 6>5', '2', '5', 'A 1 | B 4>1 || A 5 2 | B 6>5 3>2'],
    ['an insert that hung on none', 'A 1 | B 2 3>1', '2', '1', 'A 1 | B 3>1 2>1'],
    ['an insert of another act', 'A 1 | B 2 || A 3 | B 4>3', '2', '3', 'A 1 | B || A 3 | B 4>3 2>3'],
    ['a target that is moved itself', 'A 1 2', '1 2', '2', 'Der Zielshot steht nicht mehr im Film.'],
    ['shots that are gone', 'A 1 2', '9', '2', 'Die gewählten Shots stehen nicht mehr im Film.'],
  ];
  for (const [what, before, ids, target, after] of cases) assert.equal(moved(moveBehind, before, ids, target), after, what);
});

test('an act without such a layer gets one for the inserts that come into it', () => {
  const { acts } = film('A 1 2 | B | C 3>2 || A 4');
  for (const { layers } of acts) for (const layer of layers) layer.lt = layer.id;
  moveBehind({ acts }, new Set(['2']), '4');
  // The second act had only its main layer, so the new one is pushed to index 1.
  const made = acts[1]!.layers[1]!;
  assert.deepEqual([made.lt, made.shots.map(({ id }) => id)], ['C', ['3']]);
  assert.notEqual(made.id, 'C');
});

test('only inserts are hung on another shot', () => {
  // Shot 1 is passed over as no insert, and 3 keeps its place before 4.
  const cases: [what: string, before: string, ids: string, target: string, after: string][] = [
    ['within the act, where they stand', 'A 1 2 | B 3>1 4>1', '1 3', '2', 'A 1 2 | B 3>2 4>1'],
    ['in another act', 'A 1 | B 2 || A 3 | B 4>3', '2', '3', 'A 1 | B || A 3 | B 4>3 2>3'],
    ['none', 'A 1 2', '1', '2', 'Unter den gewählten Shots ist kein Insert — Hauptshots haben keinen Anker.'],
  ];
  for (const [what, before, ids, target, after] of cases) assert.equal(moved(hangOn, before, ids, target), after, what);
});
