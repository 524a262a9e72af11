import assert from 'node:assert/strict';
import { test } from 'node:test';
import { nextZoom } from './zoom.ts';

test('the zoom moves in half steps and stops at both ends', () => {
  const cases = [[0, 0.5, 0.5], [4.8, 0.5, 5], [5, 0.5, 5], [4.3, -0.5, 3.8], [-3, -0.5, -3], [-0.5, 0.5, 0]] as const;
  for (const [level, step, expected] of cases) assert.equal(nextZoom(level, step), expected);
});
