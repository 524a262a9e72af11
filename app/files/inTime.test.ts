import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { inTime } from './inTime.ts';

test('a drive that has answered is heard, also if the studio stood still until long after', async () => {
  // From here on whatever is answered is heard only after the clock was looked at.
  await nextTurn();
  const looking = inTime(nextTurn('there'), 50);
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
  assert.equal(await looking, 'there');
});
