/*
 * Checks that a screen's colour is turned into the form in which it is sent, and that blue counts
 * as the tint only where it outweighs both other parts.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { colourOf, SCREENS, screenOf } from './key.ts';

test('the colour of a screen says which tint it throws', () => {
  // `[10, 40, 200]` also shows the padding: 10 becomes “0a”.
  const cases: [colour: string, color: string, spillType: string][] = [
    [SCREENS.green, '0x00d800', 'green'],
    [SCREENS.blue, '0x0047ab', 'blue'],
    [colourOf([10, 40, 200]), '0x0a28c8', 'blue'],
    // Cyan: as much green as blue.
    ['#00FFFF', '0x00ffff', 'green'],
  ];
  for (const [colour, color, spillType] of cases) assert.deepEqual(screenOf(colour), { color, spillType });
});
