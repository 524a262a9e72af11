import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { test } from 'node:test';
import { textOrEmpty, type Dict } from '../../app/core/values.ts';
import { isFile } from '../../app/files/exists.ts';
import { boardShots } from '../../app/project/boardOrder.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';
import { strictModels, type Asked, type Reply } from '../support/strictModels.ts';

const SCRIPT = `INT. KITCHEN - DAY

Nela fills the lamp with oil.

NELA
The boat is late.

EXT. QUAY - NIGHT

She waits in the wind until the light comes back.`;

const shot = (code: string, desc: string, more: object = {}) => ({ code, desc, duration: 2, ...more });
const STORYBOARD = {
  name: 'Lamp',
  acts: [{
    title: 'ACT 1',
    layers: [{
      lt: 'A',
      shots: [
        shot('S01', 'Nela fills a lamp with oil in a kitchen', { vo: 'The boat is late.', voSpeaker: 'NELA', sceneNum: 1 }),
        shot('S02', 'The lamp burns on the table', { sceneNum: 1 }),
        shot('S03', 'Nela waits on a quay at night', { sceneNum: 2 }),
      ],
    }],
  }],
};

const call = (name: string, input: Dict): Reply => ({ blocks: [{ type: 'tool_use', name, input }] });

test('a film is made by talking: script, cast, stills, two of them anew, clips, voices and the finished film', async (t) => {
  const [models, providers] = await Promise.all([strictModels(t), startProviders(t)]);
  const { app, folder, notices } = await openBoard(t, undefined, { services: { ...providers.services, ...models.services }, pace: 0 });
  const { page } = app;
  await app.api('saveApiKey', 'claude-key');
  await app.api('saveProviderKey', 'atlas', 'a-key');
  await app.api('elevenlabsSaveKey', 'a-key');
  const path = join(dirname(folder), 'lamp.txt');
  await writeFile(path, SCRIPT);

  /** What the assistant says next. The models that work for its tools are told apart by what they are asked. */
  const talk: Reply[] = [];
  const reply = ({ body }: Asked): Reply => {
    const asked = JSON.stringify(body);
    if (body.tools) return talk.shift() ?? { text: 'Done.' };
    if (asked.includes('visual look paragraph')) return { text: 'A wet harbour on 35mm film.' };
    if (asked.includes('return STRICT JSON')) return { text: JSON.stringify({ name: 'Nela', description: 'a woman in an oilskin coat' }) };
    return { text: asked.includes('motion beat') ? 'The camera holds while the flame moves.' : JSON.stringify(STORYBOARD) };
  };
  models.script.push(...Array.from({ length: 100 }, () => reply));

  await page.locator('[data-click=openAgent]').click();
  const log = (): Promise<string> => page.$eval('#agent-log, .agent-log', ({ textContent }) => textContent);
  let turns = 0;
  /** Says something, confirms the one card that comes of it, and waits for the end. */
  async function say(words: string, tool: string, input: Dict, card?: RegExp): Promise<void> {
    const done = `Step ${(turns += 1)} is done.`;
    talk.push(call(tool, input), { text: done });
    await page.locator('#agent-input:not(:read-only)').fill(words);
    await page.keyboard.press('Enter');
    if (card) {
      await until(`the card for: ${words}`, async () => {
        if ((await log()).includes(done)) assert.fail(JSON.stringify(models.asked.at(-1)?.body.messages).slice(-800));
        return (await page.$('.agent-confirm:not(.decided)')) !== null;
      });
      assert.match(await page.$eval('.agent-confirm:not(.decided)', ({ textContent }) => textContent.replace(/\s+/g, ' ')), card);
      await page.locator('.agent-confirm:not(.decided) .accent').click();
    }
    await until(`${words}: ${await notices()}`, async () => (await log()).includes(done));
  }
  const shots = async () => boardShots(await readFilm(folder));
  const cards = (selector = ''): Promise<number> => page.$$eval(`.card ${selector}`, ({ length }) => length);

  await say(`Read my script: ${path}`, 'import_script', { path, mode: 'replace' }, /lamp\.txt.*1 AI call/);
  await until('the board shows its shots', async () => (await cards()) === 3);
  assert.deepEqual((await shots()).map(({ code, vo }) => [code, vo]), [['S01', 'The boat is late.'], ['S02', ''], ['S03', '']]);

  await say('Cast Nela', 'generate_character_sheet', { concept: 'a woman in an oilskin coat', name: 'Nela', views: ['front', 'side'] }, /2/);
  assert.equal(providers.orders.length, 2);
  await say('She is in two shots', 'set_shot_characters', { edits: [{ code: 'S01', characters: ['Nela'] }, { code: 'S03', characters: ['Nela'] }] });

  await say('Make all stills', 'generate_images', { scope: 'missing' }, /3/);
  assert.equal(providers.orders.length, 5);
  await until('the board shows them', async () => (await cards('img')) >= 3);
  const first = await shots();
  await say('Two of them anew', 'generate_images', { shots: ['S01', 'S03'] }, /2/);
  const second = await shots();
  assert.deepEqual(second.map(({ src }, index) => src !== first[index]!.src), [true, false, true]);
  assert.ok(second[0]!.versions.some((version) => version.path === first[0]!.src));

  await say('Set them in motion', 'generate_videos', { scope: 'missing' }, /3/);
  assert.equal(providers.orders.length, 10);
  await say('Nela speaks as Mara', 'assign_voice', { speaker: 'Nela', voice: 'Mara' });
  await say('Record her line', 'generate_voiceovers', { scope: 'missing' }, /1/);
  const made = await shots();
  assert.deepEqual(made.map(({ src, video, voAudio }) => [src, video, voAudio].map(Boolean)), [[true, true, true], [true, true, false], [true, true, false]]);

  await say('Finish the film', 'export_film', { resolution: '480p' });
  const told = models.asked.map(({ body }) => JSON.stringify(body.messages)).findLast((messages) => messages.includes('outPath')) ?? '';
  assert.match(told, /Exported the whole film.*3 shots.*1 voice-over line/);
  assert.ok(await isFile(join(folder, 'export', `${textOrEmpty((await readFilm(folder)).name).replace(/[^\p{L}\p{N}_-]+/gu, '_')}.mp4`)));
  assert.deepEqual(models.refusals, []);
});
