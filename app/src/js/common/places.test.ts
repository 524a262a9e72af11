/*
 * Runs each placing function on a menu 200 wide in a window of 900 by 600, and compares the corner
 * it returns.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { above, atPoint, below, beside, type Placing } from './places.ts';

const box = (left: number, top: number) => ({ left, top, right: left + 30, bottom: top + 20 });

test('menus open where they belong and stay inside the window', () => {
  // At the lower right corner 890 is pulled back to 900 - 200 - 8 = 692. Above a button at 300, a
  // menu 400 high would start at 300 - 8 - 400 = -108, so it goes below, to 320 + 8 = 328, and is
  // then pulled back to 600 - 400 - 10 = 190.
  const cases: [what: string, placing: Placing, left: number, top: number, height?: number][] = [
    ['at the pointer', atPoint(50, 60), 50, 60],
    ['near the lower right corner', atPoint(890, 590), 692, 392],
    ['taller than the window', atPoint(50, 300), 50, 8, 700],
    ['above a button', above(box(100, 500)), 100, 292],
    ['below a button without room above it', above(box(100, 100)), 100, 128],
    ['above the last button of a row', above(box(850, 500)), 690, 292],
    ['with room neither above nor below', above(box(100, 300)), 100, 190, 400],
    ['beside a button', beside(box(100, 100)), 134, 100],
    ['beside the last button of a row', beside(box(850, 550)), 646, 390],
    ['under a button', below(box(100, 10), 'left'), 100, 36],
    ['under a button, to the left', below(box(600, 10), 'right'), 430, 36],
    ['under the last button of a row', below(box(850, 10), 'left'), 694, 36],
    ['under the first button of a row, to the left', below(box(10, 10), 'right'), 6, 36],
  ];
  for (const [what, placing, left, top, height = 200] of cases) {
    assert.deepEqual(placing({ width: 200, height }, { width: 900, height: 600 }), { left, top }, what);
  }
});
