/*
 * Sets a zone of UTC+5:30 and checks that stored times move with it: 22:15 becomes 03:45 on the
 * next day. The zone is restored afterwards.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { storedTime, wallClock } from './words.ts';

test('stored times are shown in the time of the place, across midnight too', (t) => {
  const zone = process.env.TZ;
  t.after(() => (zone === undefined ? delete process.env.TZ : (process.env.TZ = zone)));
  process.env.TZ = 'Asia/Kolkata';
  assert.equal(wallClock(storedTime('2026-12-31 22:15:40')), '2027-01-01 03:45');
  assert.equal(wallClock(storedTime('2026-06-01T10:00:00.000Z')), '2026-06-01 15:30');
  assert.equal(wallClock(storedTime('')), '');
});
