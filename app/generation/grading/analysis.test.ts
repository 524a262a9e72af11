/*
 * Checks the sums behind the automatic grade, the match and the LUT text with made-up means and
 * spreads, so no picture or file is needed.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { balance, cubeOf, curveTowards, type ChannelStats } from './analysis.ts';

const stats = (mean: number[], std = 0): ChannelStats => ({ mean, std: mean.map(() => std) });
const grey = (mean: number, std: number): ChannelStats => stats([mean, mean, mean], std);

test('the automatic grade works against what is wrong with a picture', () => {
  const cases: [stats: ChannelStats, exposure: number, contrast: number, temperature: number, tint: number][] = [
    [grey(127.5, 0), 0, 60, 0, 0],
    [grey(0, 0), 60, 60, 0, 0],
    [stats([200, 150, 100], 60), -11, -11, -63, 0],
    // Towards magenta, away from green.
    [stats([100, 160, 100], 51), 4, 0, 0, 38],
  ];
  for (const [picture, exposure, contrast, temperature, tint] of cases) {
    assert.deepEqual(balance(picture), { exposure, contrast, saturation: 12, temperature, tint });
  }
});

test('a match is a small table where that says it all, and a fine one where colours are cut', () => {
  const itself = curveTowards(grey(90, 40), grey(90, 40));
  assert.deepEqual(cubeOf(itself, 'Match "A"').split('\n'), [
    'TITLE "Match A"', 'LUT_3D_SIZE 2', '',
    '0.00000 0.00000 0.00000', '1.00000 0.00000 0.00000', '0.00000 1.00000 0.00000', '1.00000 1.00000 0.00000',
    '0.00000 0.00000 1.00000', '1.00000 0.00000 1.00000', '0.00000 1.00000 1.00000', '1.00000 1.00000 1.00000', '',
  ]);

  // The gain is 40 / 20 = 2 and the offset (127.5 - 2 * 127.5) / 255 = -0.5. Black would land at
  // -0.5 and white at 1.5, so both ends are cut and the fine table is due.
  const harder = curveTowards(grey(127.5, 20), grey(127.5, 40));
  // Drops the three heading lines and the empty text after the last line break. Red runs fastest,
  // so the first 33 points differ in red alone: number 20 is 20 / 32 = 0.625, which becomes 0.75.
  const points = cubeOf(harder, '').split('\n').slice(3, -1);
  assert.equal(points.length, 33 ** 3);
  // From dark to light along red: cut at both ends, and twice as steep between them.
  assert.deepEqual([4, 8, 16, 20, 28].map((red) => points[red]!.split(' ')[0]), ['0.00000', '0.00000', '0.50000', '0.75000', '1.00000']);
});
