/*
 * Checks the geometry of the sheet with worked numbers: selections, sheet sizes, pen widths and
 * the path of a circle.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { regionBetween, shapePath, sheetLike, strokeWidth } from './places.ts';

// Corners are rounded and held to the sheet, then sorted: 1900 becomes 1600, which leaves 100 of
// width. The fourth case is 295 high but only 3 wide, under the least side of 4, and the last lies
// wholly left of the sheet, so neither gives a region.
test('a selection is what lies on the sheet between its corners, and a click is none', () => {
  const cases: [from: [number, number], to: [number, number], region?: [number, number, number, number]][] = [
    [[30.4, 40.6], [10.4, 20.6], [10, 21, 20, 20]],
    [[1500, 800], [1900, 1200], [1500, 800, 100, 100]],
    [[-50, -50], [20, 20], [0, 0, 20, 20]],
    [[5, 5], [8, 300]],
    [[-90, 10], [-10, 90]],
  ];
  for (const [from, to, region] of cases) {
    const found = regionBetween({ width: 1600, height: 900 }, { x: from[0], y: from[1] }, { x: to[0], y: to[1] });
    assert.deepEqual(found && [found.x, found.y, found.width, found.height], region);
  }
});

// Sides are rounded to multiples of 4: for 2048 × 858 about 1854 and 776.7 become 1852 and 776.
// Small pictures are scaled up, as 300 × 300 shows.
test('a sheet has the shape of what is painted over, and never more pixels', () => {
  const cases = [[[2848, 1600], [1600, 900]], [[1080, 1920], [900, 1600]], [[300, 300], [1200, 1200]], [[2048, 858], [1852, 776]]] as const;
  for (const [[width, height], sheet] of cases) assert.deepEqual(Object.values(sheetLike({ width, height })), sheet);
});

// Pressure is added to 0.3, so size 10 at half pressure gives 8. The faint touch at size 1 would
// give 0.31 and is raised to 0.5.
test('a pen draws thinner and thicker, and begins without a blot', () => {
  const widths = [['pen', 1], ['pen', 0.5], ['pen', 0], ['mouse', 0.5]] as const;
  assert.deepEqual(widths.map(([pointerType, pressure]) => strokeWidth(10, { pointerType, pressure })), [13, 8, 3, 10]);
  assert.equal(strokeWidth(1, { pointerType: 'pen', pressure: 0.01 }), 0.5);
});

// Two half arcs are needed, since an SVG arc that ends where it starts draws nothing.
test('a circle lies between its corners, whichever way it is drawn', () => {
  assert.equal(shapePath('circle', { x: 50, y: 10 }, { x: 10, y: 30 }), 'M50 20A20 10 0 1 0 10 20A20 10 0 1 0 50 20Z');
});
