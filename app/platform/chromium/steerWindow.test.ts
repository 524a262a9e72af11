/*
 * Sends the same address twice by a clock that is moved by hand, and notes the way taken each
 * time.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sendingOut } from './steerWindow.ts';

test('an address that a Mac hands back to the window is opened another way, and only then', () => {
  for (const [system, after, ways] of [
    ['darwin', 500, ['out', 'another']],
    ['darwin', 60_000, ['out', 'out']],
    ['linux', 500, ['out', 'out']],
  ] as const) {
    const taken: string[] = [];
    let time = 0;
    // The clock replaces Date.now: 500 ms lie within COMES_BACK_MS, 60,000 ms beyond it, and
    // nobody waits.
    const send = sendingOut(system, () => taken.push('out'), () => taken.push('another'), () => time);
    send('https://example.org/');
    time += after;
    send('https://example.org/');
    assert.deepEqual(taken, ways, `${system} after ${after} ms`);
  }
});
