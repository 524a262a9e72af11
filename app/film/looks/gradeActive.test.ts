/*
 * Pins when a grade counts as changing the picture, and how takeChanges lays one edit over
 * another. Full grades come from combineGrades.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { gradeActive } from './gradeActive.ts';
import { combineGrades, takeChanges } from './gradeBake.ts';

test('a grade is active when it changes the picture', () => {
  // Neither `on` nor a lutAmount without a LUT makes a grade active.
  const neutral = { on: true, exposure: 0, grain: 0, vhs: false, lut: '', lutAmount: 40 };
  const cases: [grade: unknown, active: boolean][] = [
    [undefined, false],
    [neutral, false],
    [{ ...neutral, match: { a: [], b: [], lut: '' } }, false],
    [{ ...neutral, exposure: -3 }, true],
    [{ ...neutral, dirt: '12' }, true],
    [{ ...neutral, vhs: true }, true],
    [{ ...neutral, lut: 'teal.cube' }, true],
    [{ ...neutral, match: { a: [1, 1, 1], b: [], lut: '' } }, true],
  ];
  for (const [grade, active] of cases) assert.equal(gradeActive(grade), active, JSON.stringify(grade));
});

test('what was changed in a grade joins what others have made of it meanwhile', () => {
  const found = combineGrades({ exposure: 10, match: { a: [], b: [], lut: 'm.cube' } });
  const blackAndWhite = { ...found, saturation: -100 };
  assert.deepEqual(takeChanges(blackAndWhite, found, { ...found, exposure: 20 }), { ...blackAndWhite, exposure: 20 });
  // Here exposure and match differ from what was found: exposure goes back to 0, and match must
  // vanish as a key, since strict deepEqual tells a missing key from an undefined one.
  assert.deepEqual(takeChanges(blackAndWhite, found, combineGrades()), { ...combineGrades(), saturation: -100 });
});
