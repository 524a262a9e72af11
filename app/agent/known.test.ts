import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { filmAtWork } from '../../test/support/filmAtWork.ts';
import { knownVoices, picturesIn } from './known.ts';

test('a slow service of voices keeps no turn waiting, and what it says late is known the next time', async (t) => {
  const { providers, studio } = await filmAtWork(t, []);
  providers.next('other', { afterMs: 300 });
  assert.deepEqual(await knownVoices(studio, 20), []);
  await wait(600);
  assert.equal((await knownVoices(studio, 20)).length, 2);
  assert.equal(providers.asked.length, 1);
});

test('hundreds of stills that models made leave room for the drawings of a film', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-pictures-'));
  t.after(() => rm(folder, { recursive: true }));
  for (const name of ['ai-generated', 'storyboard']) await mkdir(join(folder, name));
  await Promise.all(Array.from({ length: 401 }, (_, index) => writeFile(join(folder, 'ai-generated', `${index}.jpg`), '')));
  await writeFile(join(folder, 'storyboard', 'S01.png'), '');
  assert.equal((await picturesIn(folder))[0], 'storyboard/S01.png');
});
