import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { filmAtWork } from '../../test/support/filmAtWork.ts';
import { gate, when } from '../../test/support/gate.ts';
import { testTurn } from '../../test/support/turns.ts';
import { listVoices } from '../edits/views/catalogues.ts';
import { createCards } from './host/cards.ts';
import { toolCalls } from './host/toolCalls.ts';
import { knownVoices, picturesIn } from './known.ts';

test('a slow service of voices keeps no turn waiting, and what it says late is known the next time', async (t) => {
  const { providers, studio } = await filmAtWork(t, []);
  const answer = gate();
  // Whoever asks after the first gets no answer, so that what is known later was said late.
  providers.next('other', { until: answer.opened }, ...Array<undefined>(1000));
  assert.deepEqual(await knownVoices(studio, 20), []);
  answer.open();
  await when(async () => (await knownVoices(studio, 20)).length === 2);
});

test('voices that came too late for a turn are there for its tools', async (t) => {
  const { providers, studio, folder } = await filmAtWork(t, []);
  const [answer, hung] = [gate(), gate()];
  providers.next('other', { until: answer.opened }, { until: hung.opened });
  assert.deepEqual(await knownVoices(studio, 20), []);
  const { ctx, ...turn } = await testTurn(folder, { areVoicesUnknown: true });
  const call = toolCalls(studio, { ...turn, ctx }, createCards());
  assert.match(String(listVoices(null, {}, ctx).note), /could not be fetched just now/);
  const assigning = call('assign_voice', { speaker: 'NARRATOR', voice: 'Drew' }, 'a');
  answer.open();
  assert.equal((await assigning).ok, true, 'it hears the answer that was asked for before it');
  assert.equal((await call('list_voices', {}, 'b')).count, 2);
});

test('hundreds of stills that models made leave room for the drawings of a film', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-pictures-'));
  t.after(() => rm(folder, { recursive: true }));
  for (const name of ['ai-generated', 'storyboard']) await mkdir(join(folder, name));
  await Promise.all(Array.from({ length: 401 }, (_, index) => writeFile(join(folder, 'ai-generated', `${index}.jpg`), '')));
  await writeFile(join(folder, 'storyboard', 'S01.png'), '');
  assert.equal((await picturesIn(folder))[0], 'storyboard/S01.png');
});
