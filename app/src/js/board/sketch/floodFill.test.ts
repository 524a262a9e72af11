/*
 * Checks the flood fill on tiny pictures written as rows of letters, which are turned into pixels,
 * filled in place and read back as letters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { floodFill } from './floodFill.ts';

/** Letters for the pixels of a small picture; what a fill paints becomes "o". */
const INKS: Readonly<Record<string, readonly number[]>> = {
  '.': [255, 255, 255, 255],
  ',': [243, 250, 255, 255],
  '#': [0, 0, 0, 255],
  ' ': [0, 0, 0, 0],
  o: [0, 200, 81, 255],
};

/**
 * Rows must be equally long, since the first gives the width. The fill colour has to match the ink
 * "o" exactly: 00, C8 and 51 are 0, 200 and 81.
 */
function filled(rows: string[], x: number, y: number): string[] {
  const width = rows[0]!.length;
  const data = Uint8ClampedArray.from([...rows.join('')].flatMap((letter) => INKS[letter]!));
  floodFill({ data, width, height: rows.length }, { x, y }, '#00C851');
  const letters = Array.from({ length: data.length / 4 }, (_, pixel) =>
    Object.keys(INKS).find((letter) => INKS[letter]!.every((channel, at) => channel === data[pixel * 4 + at])),
  );
  return rows.map((_, row) => letters.slice(row * width, (row + 1) * width).join(''));
}

// The comma differs from white by 12 in red, just within the tolerance. In the third case blank
// and "#" differ in alpha alone, which is enough to stop the fill. The last three leave the
// picture as it was: already painted, right of the edge, above it.
test('a fill reaches what belongs together, and nothing beyond a line, a corner or the edge', () => {
  const cases: [before: string[], x: number, y: number, after: string[]][] = [
    [['..#..', '.,#..', '###..'], 0.9, 1.2, ['oo#..', 'oo#..', '###..']],
    [['.#.', '#..'], 2, 1, ['.#o', '#oo']],
    [['   ', ' # ', '###'], 1, 0, ['ooo', 'o#o', '###']],
    [['.o', 'oo'], 1, 1, ['.o', 'oo']],
    [['..'], 2, 0, ['..']],
    [['..'], 0, -0.5, ['..']],
  ];
  for (const [before, x, y, after] of cases) assert.deepEqual(filled(before, x, y), after);
});
