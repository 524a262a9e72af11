import assert from 'node:assert/strict';
import { test } from 'node:test';
import { segmentsBetween } from './segments.ts';

test('a clip is parted at its cuts into scenes that are long enough', () => {
  const cases: [cuts: number[], length: number, shortest: number, starts: number[]][] = [
    [[], 8, 1, [0]],
    [[3, 6], 9, 1, [0, 3, 6]],
    [[0.7, 1.2], 10, 1, [0, 1.2]],
    [[0.7, 1.2], 1.9, 1, [0]],
    [[0.04, 4, 7.97], 8, 0.4, [0, 4]],
    [[0.2, 1.2], 2.2, 1, [0, 1.2]],
    [[], 0.6, 3, [0]],
  ];
  for (const [cuts, length, shortest, starts] of cases) {
    const segments = segmentsBetween(cuts, length, shortest);
    assert.deepEqual(segments.map(({ start }) => start), starts, `${cuts.join()} of ${length}`);
    const last = segments.at(-1)!;
    assert.equal(last.start + last.duration, length);
  }
});
