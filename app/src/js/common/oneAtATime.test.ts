/*
 * Checks that overlapping calls are dropped, not queued, and that the guard opens again after
 * success and failure alike.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { oneAtATime } from './oneAtATime.ts';

test('a second click does nothing while the first still works, and the next one counts again, after a failure too', async () => {
  const made: string[] = [];
  const make = oneAtATime(async (name: string) => {
    await Promise.resolve();
    made.push(name);
    if (name === 'broken') throw new Error('disk full');
  });
  // The dropped call resolves at once, so 'twice' never reaches the list.
  await Promise.all([make('first'), make('twice')]);
  await assert.rejects(make('broken'));
  await make('next');
  assert.deepEqual(made, ['first', 'broken', 'next']);
});
