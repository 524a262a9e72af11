import assert from 'node:assert/strict';
import { test } from 'node:test';
import { movedLength } from './lengths.ts';

test('a length moves to the next half second, within what a sheet offers', () => {
  const cases = [[2.7, 0.5, 3], [2.5, 0.5, 3], [0.5, -0.5, 0.5], [120, 0.5, 120], [300, -0.5, 120], [1 / 24, -0.5, 0.5]];
  for (const [length, by, moved] of cases) assert.equal(movedLength(length!, by!), moved, `${length} ${by}`);
});
