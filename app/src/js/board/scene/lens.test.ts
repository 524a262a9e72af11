/*
 * Checks the field of view of each camera body and how typed focal lengths are read.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { BODIES, clampFocal, fieldOfView, type BodyKey } from './lens.ts';

test('each body sees with its usual lens what the real one sees', () => {
  const views = Object.entries(BODIES).map(([body, { focal }]) => fieldOfView({ body: body as BodyKey, focal }).toFixed(1));
  assert.deepEqual(views, ['22.3', '28.7', '23.0', '24.4', '37.8', '55.5', '27.0', '17.3']);
});

test('a focal length is read while it is typed', () => {
  // '-35' is raised to the minimum, '35.9' loses its fraction, and text without a number becomes
  // 35.
  const cases = { '3': 8, '-35': 8, '18': 18, '35.9': 35, '600': 500, '': 35, wide: 35 };
  for (const [typed, focal] of Object.entries(cases)) assert.equal(clampFocal(typed), focal, typed);
});
