/*
 * Checks undo and redo on histories whose states are plain numbers, so that the number shown tells
 * which state is on the sheet.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { begunWith, isDrawnOn, stepped, withState, type History } from './history.ts';

/**
 * State 0 is the opened sketch, so drawn(3) holds 0, 1, 2, 3 and shows 3.
 */
const drawn = (strokes: number): History<number> =>
  Array.from({ length: strokes }, (_, index) => index + 1).reduce(withState, begunWith(0));

const undone = (history: History<number>, steps: number): History<number> =>
  steps ? undone(stepped(history, -1), steps - 1) : history;

const shown = ({ states, at }: History<number>): number | undefined => states[at];

test('steps lead back and forth until something new is drawn', () => {
  const two = undone(drawn(3), 1);
  assert.deepEqual([shown(two), shown(stepped(two, 1)), shown(stepped(stepped(two, 1), 1))], [2, 3, 3]);
  const other = withState(two, 9);
  assert.deepEqual([shown(stepped(other, 1)), shown(undone(other, 1))], [9, 2]);
});

// Eleven strokes and the beginning just fit into twelve states. A twelfth stroke pushes 0 out, so
// twenty undos stop at 1 and the sketch still counts as drawn on.
test('what was drawn counts as unsaved also where no undo leads back to the beginning', () => {
  assert.equal(isDrawnOn(undone(drawn(11), 11)), false);
  const long = undone(drawn(12), 20);
  assert.deepEqual([shown(long), isDrawnOn(long)], [1, true]);
});
