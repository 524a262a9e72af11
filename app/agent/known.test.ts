import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { filmAtWork } from '../../test/support/filmAtWork.ts';
import { knownVoices } from './known.ts';

test('a slow service of voices keeps no turn waiting, and what it says late is known the next time', async (t) => {
  const { providers, studio } = await filmAtWork(t, []);
  providers.next('other', { afterMs: 300 });
  assert.deepEqual(await knownVoices(studio, 20), []);
  await wait(600);
  assert.equal((await knownVoices(studio, 20)).length, 2);
  assert.equal(providers.asked.length, 1);
});
