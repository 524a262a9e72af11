import assert from 'node:assert/strict';
import { test } from 'node:test';
import { gradeActive } from './gradeActive.ts';

test('a grade is active when it changes the picture', () => {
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
