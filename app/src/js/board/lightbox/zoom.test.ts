/*
 * Checks the viewer's zoom arithmetic by numbers alone, without a page: zooming about the pointer,
 * and how far a picture can be pushed.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { FITTED, held, zoomedAt, type View } from './zoom.ts';

test('the point under the pointer stays there while the picture grows and shrinks', () => {
  const pointer = { x: 120, y: -40 };
  /** Which point of the fitted picture is seen there. */
  const seen = ({ scale, x, y }: View) => [(pointer.x - x) / scale, (pointer.y - y) / scale].map(Math.round);

  const twice = zoomedAt({ scale: 1, x: 0, y: 0 }, pointer, 2);
  assert.deepEqual(seen(twice), [120, -40]);
  const pushed = { ...twice, x: 30, y: 10 };
  assert.deepEqual(seen(zoomedAt(pushed, pointer, 1.15)), seen(pushed));
  assert.equal(zoomedAt(pushed, pointer, 100).scale, 8);
  // 2 × 0.5 is back at the fitted size, so the push of 30 and 10 is dropped as well.
  assert.equal(zoomedAt(pushed, pointer, 0.5), FITTED);
});

test('a picture can be pushed until its edge shows, and no further', () => {
  const picture = { width: 800, height: 400 };
  const area = { width: 1000, height: 500 };
  // Across, (800 × 2 - 1000) / 2 + 40 = 340; down, (400 × 2 - 500) / 2 + 40 = 190.
  assert.deepEqual(held({ scale: 2, x: 900, y: -900 }, picture, area), { scale: 2, x: 340, y: -190 });
  assert.deepEqual(held({ scale: 1, x: 9, y: 9 }, picture, area), { scale: 1, x: 0, y: 0 });
});
