import assert from 'node:assert/strict';
import { stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { test } from 'node:test';
import { inTime } from './inTime.ts';

test('a drive that has answered is heard, also if the studio stood still until long after', async () => {
  const looking = inTime(stat(tmpdir()), 50);
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
  assert.ok(await looking);
});
