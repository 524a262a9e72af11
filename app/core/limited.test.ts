import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { limited } from './limited.ts';

test('so many run at once, all get their turn, and a failure keeps nobody waiting', async () => {
  const gate = limited(3);
  let running = 0;
  let most = 0;
  const work = async (number: number): Promise<number> => {
    most = Math.max(most, (running += 1));
    await wait(1);
    running -= 1;
    if (number % 4 === 0) throw new Error('failed');
    return number;
  };
  const done = await Promise.allSettled(Array.from({ length: 20 }, (_, number) => gate(() => work(number))));
  assert.equal(most, 3);
  assert.equal(done.filter(({ status }) => status === 'fulfilled').length, 15);
});
