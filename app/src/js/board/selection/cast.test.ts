/*
 * Toggles one character twice over four shots, checking the casts, their locks and the menu's tag
 * along the way.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BoardShot } from '../state.ts';
import { castTag, toggleCharacter } from './cast.ts';

test('a character joins the shots that lack it, and leaves those that all have it', () => {
  const shots = [['mara'], ['mara', 'jonas'], [], ['jonas']].map((characters) => ({ characters }) as BoardShot);
  const cast = (): string[] => shots.map(({ characters, castLocked }) => characters.join('+') + (castLocked ? '!' : ''));

  assert.equal(castTag(shots, 'mara'), '2/4');
  assert.equal(toggleCharacter(shots, 'mara'), 2);
  // All four are locked, also the two that had the character before.
  assert.deepEqual(cast(), ['mara!', 'mara+jonas!', 'mara!', 'jonas+mara!']);
  assert.equal(castTag(shots, 'mara'), '✓ all');
  assert.equal(toggleCharacter(shots, 'mara'), 4);
  // Shots left without a cast lose the lock as well.
  assert.deepEqual(cast(), ['', 'jonas!', '', 'jonas!']);
  assert.equal(castTag(shots, 'mara'), '+ add');
});
