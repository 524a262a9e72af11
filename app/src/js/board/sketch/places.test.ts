import assert from 'node:assert/strict';
import { test } from 'node:test';
import { fitted, regionBetween, shapePath, strokeWidth } from './places.ts';

test('a selection is what lies on the sheet between its corners, and a click is none', () => {
  const cases: [from: [number, number], to: [number, number], region?: [number, number, number, number]][] = [
    [[30.4, 40.6], [10.4, 20.6], [10, 21, 20, 20]],
    [[1500, 800], [1900, 1200], [1500, 800, 100, 100]],
    [[-50, -50], [20, 20], [0, 0, 20, 20]],
    [[5, 5], [8, 300]],
    [[-90, 10], [-10, 90]],
  ];
  for (const [from, to, region] of cases) {
    const found = regionBetween({ x: from[0], y: from[1] }, { x: to[0], y: to[1] });
    assert.deepEqual(found && [found.x, found.y, found.width, found.height], region);
  }
});

test('pictures of any shape are whole on the sheet', () => {
  assert.deepEqual(fitted({ width: 4000, height: 1000 }), { x: 0, y: 250, width: 1600, height: 400 });
  assert.deepEqual(fitted({ width: 300, height: 300 }), { x: 350, y: 0, width: 900, height: 900 });
});

test('a pen draws thinner and thicker, and begins without a blot', () => {
  const widths = [['pen', 1], ['pen', 0.5], ['pen', 0], ['mouse', 0.5]] as const;
  assert.deepEqual(widths.map(([pointerType, pressure]) => strokeWidth(10, { pointerType, pressure })), [13, 8, 3, 10]);
  assert.equal(strokeWidth(1, { pointerType: 'pen', pressure: 0.01 }), 0.5);
});

test('a circle lies between its corners, whichever way it is drawn', () => {
  assert.equal(shapePath('circle', { x: 50, y: 10 }, { x: 10, y: 30 }), 'M50 20A20 10 0 1 0 10 20A20 10 0 1 0 50 20Z');
});
