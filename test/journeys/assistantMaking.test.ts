/*
 * Has the assistant order stills, clips and voiceovers through its panel, with a card to agree to
 * before anything is bought. openSet gives the tests a film whose shots lack just what is to be
 * made, and helpers that type, agree and wait as a user would. What came of it is read from the
 * film on disk, so a picture that only the page knows doesn't count. The second test breaks off
 * paid work twice, by a crash and by signing out, and compares what was made with what the shots
 * show.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import type { Dict } from '../../app/core/values.ts';
import { boardShots } from '../../app/project/boardOrder.ts';
import type { Shot } from '../../app/project/records.ts';
import { gate } from '../support/gate.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';
import { strictModels } from '../support/strictModels.ts';

const call = (name: string, input: Dict = {}): Dict => ({ type: 'tool_use', name, input });

/** A film without pictures beside the assistant, and services that sell what it asks for. */
async function openSet(t: TestContext) {
  const [models, providers] = await Promise.all([strictModels(t), startProviders(t)]);
  const prepare = async (shots: Shot[]): Promise<void> =>
    shots.forEach((shot, index) => {
      const blank = { src: '', srcLast: '', video: '', references: [], characters: [], versions: [], videoVersions: [], voAudio: '', voAudioFor: '', status: 'missing' };
      // Only the first two shots have a line to speak, so two voiceovers are to be made. Only the
      // first says how it moves, so a clip of the second needs a model to describe the motion
      // first.
      Object.assign(shot, blank, { code: `S0${index + 1}`, desc: `A quay, ${index}`, vo: index < 2 ? `Line ${index}` : '', voSpeaker: '', motionPrompt: index ? '' : 'Waves roll in' });
    });
  const board = await openBoard(t, prepare, { services: { ...providers.services, ...models.services }, pace: 0 });
  const { app, folder } = board;
  await app.api('saveApiKey', 'claude-key');
  await app.api('saveProviderKey', 'atlas', 'a-key');
  await app.api('elevenlabsSaveKey', 'a-key');
  const shots = async (): Promise<Shot[]> => boardShots(await readFilm(folder));
  return {
    ...board, ...models, providers, shots,
    openPanel: () => app.page.locator('[data-click=openAgent]').click(),
    async ask(text: string): Promise<void> {
      // The field is waited for until it can be written in, so a request isn't typed while the
      // panel still keeps it locked.
      await app.page.locator('#agent-input:not(:read-only)').fill(text);
      await app.page.keyboard.press('Enter');
    },
    /** Reads the card that waits, and agrees to it. */
    async agree(words: RegExp): Promise<void> {
      // Cards that were agreed to earlier stay in the panel marked as decided. Leaving them out
      // makes sure that the waiting one is read and clicked.
      const card = await app.page.waitForSelector('.agent-confirm:not(.decided)');
      assert.match(await card!.evaluate(({ textContent }) => textContent), words);
      await app.page.locator('.agent-confirm:not(.decided) .accent').click();
    },
    says: (words: string) => until(`the panel says: ${words}`, () => app.page.$$eval('.agent-msg', (rows, text) => rows.some(({ textContent }) => textContent.includes(text)), words)),
    /** Every result that was paid for and is on disk, by where it lies. */
    made: async (): Promise<string[]> => (await shots()).flatMap(({ versions }) => versions.map(({ path }) => path)),
  };
}

test('stills, other stills, clips and voices are asked for, agreed to once each, and seen on the board', async (t) => {
  const { app, openPanel, ask, agree, says, script, providers, shots, refusals, folder } = await openSet(t);
  await openPanel();
  // No shots are named, so the order covers all five that have no still.
  script.push({ blocks: [call('generate_images')] }, { text: 'All five are there.' });
  await ask('Make the stills');
  await agree(/generate 5 images.*Model: seedream/s);
  await says('All five are there.');
  await until('the board shows them', () => app.page.$$eval('.card img', (pictures) => pictures.length === 5));
  const before = await shots();
  assert.ok(before.every(({ src }) => existsSync(join(folder, src))));
  assert.equal(providers.orders.length, 5);

  // Named shots are made anew although they already have a still. The comparison below shows that
  // the other three keep theirs.
  script.push({ blocks: [call('generate_images', { shots: ['S01', 'S02'] })] }, { text: 'Two are new.' });
  await ask('The first two once more');
  await agree(/generate 2 images: shots S01, S02\./);
  await says('Two are new.');
  const after = await shots();
  assert.deepEqual(after.map(({ src }, index) => src !== before[index]!.src), [true, true, false, false, false]);

  // A model looks at the still of which nobody has written how it moves.
  script.push({ blocks: [call('generate_videos', { shots: ['S01', 'S02'] })] }, { text: 'The fog drifts' }, { text: 'Two move.' });
  await ask('Let those move');
  await agree(/generate 2 videos/);
  await says('Two move.');
  // The voice is assigned in the same answer, ahead of the voiceovers that need it.
  script.push({ blocks: [call('assign_voice', { speaker: 'NARRATOR', voice: 'Drew' }), call('generate_voiceovers')] }, { text: 'Two speak.' });
  await ask('And speak');
  await agree(/generate 2 voiceovers/);
  await says('Two speak.');
  assert.deepEqual((await shots()).slice(0, 3).map(({ video, voAudio }) => [Boolean(video), Boolean(voAudio)]), [[true, true], [true, true], [false, false]]);
  assert.deepEqual(refusals, []);
});

test('signing out and a crash in the middle of paid work lose nothing that was made', async (t) => {
  const { app, openPanel, ask, agree, script, providers, shots, made } = await openSet(t);
  await openPanel();
  script.push({ blocks: [call('generate_images')] });
  await ask('Make the stills');
  // The third one stays at its service.
  providers.next('poll', {}, {}, {}, {}, { until: gate().opened });
  await agree(/generate 5 images/);
  await providers.once('poll', 5);
  await until('two are in the film', async () => (await made()).length === 2);
  await app.kill();
  // Two results were in the film before the crash, and the same two must be on disk after it.
  assert.equal((await shots()).filter(({ src }) => src).length, 2);

  await app.restart();
  assert.equal((await app.api('login', 'Owner', 'long enough')).ok, true);
  const [film] = await app.api('listProjects');
  const arrived = app.page.waitForNavigation({ waitUntil: 'load' });
  await app.page.evaluate((id) => void (window as unknown as { api: { openProject(id: number): Promise<unknown> } }).api.openProject(id), film!.id);
  await arrived;
  await app.page.waitForSelector('.card');
  await openPanel();
  script.push({ blocks: [call('generate_images')] });
  await ask('Go on');
  // What is there is not paid for again.
  await agree(/generate 3 images/);
  // The orders from before the crash still count: two that were finished and the one that was
  // held. A number above 3 therefore means that new work has begun.
  await until('the next one is ordered', () => providers.orders.length > 3);
  const left = app.page.waitForNavigation({ waitUntil: 'load' });
  await app.page.evaluate(() => void (window as unknown as { api: { logout(): Promise<unknown> } }).api.logout());
  await left;
  const now = await shots();
  // An empty src becomes an empty list and drops out, so only shots with a still remain.
  const shown = now.flatMap(({ src }) => src || []);
  // How many more were finished before signing out depends on the moment, so only the two from
  // before are certain.
  assert.ok(shown.length >= 2);
  // Every version on disk must be the still of a shot, and the other way round. A result that was
  // paid for but not shown would make the lists differ.
  assert.deepEqual(shown.sort(), now.flatMap(({ versions }) => versions.map(({ path }) => path)).sort());
});
