/*
 * Runs the AI writing handlers for shots, crafting and film texts against scripted language models
 * and checks both the answers and the requests behind them. Every test begins with its own desk,
 * so no film, key or setting passes from one test to the next. Within a test the order counts:
 * reply sets what the model says to a prompt matching its pattern, a later reply for that pattern
 * takes over, and asked collects the requests as they are made. Comparing the length of asked
 * before and after a call shows that a refusal cost no request.
 */
import assert from 'node:assert/strict';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { languageModels, type Reply } from '../../test/support/languageModels.ts';
import { openFilm, takeOverFilm } from '../../test/support/openFilm.ts';
import { testStudio } from '../../test/support/studio.ts';
import { SERVICES } from '../core/services.ts';
import { isDict, type Dict } from '../core/values.ts';
import type { Page } from '../platform/window.ts';
import { saveProject } from '../project/projectFile/index.ts';
import { saveApiKey } from '../settings/keyVault.ts';
import { craftHandlers } from './craftHandlers.ts';
import { filmTextHandlers } from './filmTextHandlers.ts';
import { craftShotMotion } from './promptSmiths.ts';
import { shotTextHandlers } from './shotTextHandlers.ts';
import { readStoryboardPage } from '../intake/storyboardPdf/storyboardPages.ts';

/**
 * Gives a test a studio with an open film, its files and the handlers under test. All three stills
 * hold the same PNG bytes, so a.tif differs from a.png by its ending alone, while broken.png has
 * the right ending and no picture in it.
 */
async function desk(t: TestContext, key = 'sk-secret') {
  const models = await languageModels(t);
  const studio = await testStudio(t, { services: { ...SERVICES, ...models.services } });
  const folder = await openFilm(studio);
  for (const name of ['storyboard', 'stills']) await mkdir(join(folder, name));
  const still = await sharp({ create: { width: 1800, height: 900, channels: 3, background: 'teal' } }).png().toBuffer();
  for (const name of ['storyboard/p1.png', 'stills/a.png', 'stills/a.tif']) await writeFile(join(folder, name), still);
  await writeFile(join(folder, 'stills', 'broken.png'), 'no picture');
  saveApiKey(studio, key);
  return { ...models, studio, folder, ...shotTextHandlers(studio), ...craftHandlers(studio), ...filmTextHandlers(studio) };
}

/**
 * An accepted answer has no error, so this gives undefined for it and a comparison with an
 * expected message fails as it should.
 */
const refusal = (answer: { ok: boolean; error?: unknown }): unknown => answer.error;

/** The width of each picture in the last message. */
async function picturesIn(body: Dict): Promise<number[]> {
  // The tuple type assumes a request with one message; with more, this would read the first of
  // them.
  const [{ content }] = body.messages as [{ content: Dict[] }];
  // Parts without a source, such as text, become an empty list and vanish, so the length of the
  // result is the number of pictures sent.
  const sources = content.flatMap(({ source }) => (isDict(source) ? String(source.data) : []));
  return Promise.all(sources.map(async (data) => (await sharp(Buffer.from(data, 'base64')).metadata()).width));
}

// The scripted reply is wrapped in blanks and curly quotes; both go, while the straight quotes
// around "glows" stay because they belong to the sentence. The still is 1800 wide and must reach
// the model at 1024.
test('a shot is described by its still, or by its name', async (t) => {
  const { reply, asked, describeShot, refineShotDesc } = await desk(t);
  reply(/ghost-writer/, { text: ' “A lamp "glows".” ' });
  assert.deepEqual(await describeShot({ src: 'stills/a.png', code: 'LAMP' }), { ok: true, desc: 'A lamp "glows".', fromImage: true });
  assert.deepEqual(await picturesIn(asked[0]!.body), [1024]);
  assert.match(asked[0]!.user, /Shot name: LAMP\nDescribe this shot:$/);
  // None of the three can be used as a picture. The check also holds for a refusal, since ok is
  // then false, so it claims no more than that no picture was reported as read.
  for (const src of ['stills/a.tif', 'stills/broken.png', 'stills/none.png']) {
    const answer = await describeShot({ src, style: 'Noir' });
    assert.equal(answer.ok && answer.fromImage, false, src);
  }
  assert.equal(refusal(await describeShot({ src: 'stills/a.tif' })), 'Attach an image, or give the shot a name first.');

  const refined = await refineShotDesc({ desc: 'A lamp.', direction: 'colder' });
  assert.ok(refined.ok && refined.cost > 0);
  assert.match(asked.at(-1)!.user, /^Original:\nA lamp\.\n\nStylistic direction: colder\n\nRewrite:$/);
  // ' lamp ' has six characters with its blanks and four without them, and is refused before
  // anything is sent. 'A lamp.' with seven has passed above.
  const sent = asked.length;
  assert.equal(refusal(await refineShotDesc({ desc: ' lamp ' })), 'Description too short.');
  assert.equal(asked.length, sent);
});

test('a motion prompt is written for a clip of its length, by a model of Claude', async (t) => {
  const { reply, asked, studio, videoPrompt } = await desk(t);
  reply(/motion direction/, { text: 'The lamp sways.' });
  // A duration of 0 becomes a clip of 5 seconds and 90 is brought down to 60. A model of another
  // maker gives way to the default setting.
  const cases: [wish: object, model: string, seconds: number][] = [
    [{ model: 'claude-opus-4-7', duration: 0 }, 'claude-opus-4-8', 5],
    [{ model: 'gpt-4o', duration: 90 }, 'claude-haiku-4-5', 60],
  ];
  // The setting is stored as 'claude-haiku-4', yet the request carries 'claude-haiku-4-5'. The
  // answer checked last names the model as the setting has it, so the two names must not be
  // expected to agree.
  studio.database.setSetting('defaultModel', 'claude-haiku-4');
  for (const [wish, model, seconds] of cases) {
    await videoPrompt({ rough: 'langsam', ...wish });
    assert.deepEqual([asked.at(-1)?.model, asked.at(-1)?.system.includes(`a ${seconds}-second clip`)], [model, true]);
  }
  // Without rough notes the prompt counts as not refined, even though a picture was read for it.
  assert.deepEqual(await videoPrompt({ src: 'stills/a.png' }), {
    ok: true, prompt: 'The lamp sways.', fromImage: true, refined: false, model: 'claude-haiku-4',
  });
});

test('a camera size is one of the list, whatever the model says', async (t) => {
  const { reply, suggestCameraType } = await desk(t);
  // The first code in capitals wins, so LOW is taken from the sentence and the later CU ignored. A
  // lower-case cu is no code, and 'constructor' guards against a lookup that finds inherited
  // object members.
  const cases = [['CU.', { code: 'CU' }], ['I would take a LOW angle, since a CU shows less.', { code: 'LOW' }], ['A close-up, cu', { code: 'MS', fallback: true }], ['constructor', { code: 'MS', fallback: true }]] as const;
  for (const [text, told] of cases) {
    // The three texts longer than ten characters also arrive as cut off, so a reply that hit the
    // length limit is still searched for a code.
    reply(/shot-type code/, { text, cutOff: text.length > 10 });
    assert.deepEqual(await suggestCameraType('A face in the dark'), { ok: true, ...told });
  }
});

test('a composition is read off the sketch, within the film’s folder only', async (t) => {
  const { reply, asked, folder, craftShotPrompt } = await desk(t);
  const shots = [
    { id: 'sketched', src: 'stills/a.png', references: ['stills/a.png', 'storyboard/p1.png'], characters: ['m', 'gone'], story: 'Mara waits' },
    { id: 'still', src: 'stills/a.png' }, { id: 'outside', src: '../user-data/secret.png' }, { id: 'lost', src: 'stills/b.png' }, { id: 'bare' },
  ];
  // The handler gets no more than a shot's id and a hint, so the film has to be saved before the
  // first call. The character 'gone' is not in its cast and must not appear in the prompt.
  await saveProject(folder, { name: 'F', characters: [{ id: 'm', name: 'Mara' }], acts: [{ layers: [{ shots }] }] });
  reply(/prompt engineer/, { text: '```text\nImage prompt: Mara, left.\n```' });
  const ask = async (shotId: string) => {
    const answer = await craftShotPrompt({ shotId, hint: 'lower' });
    return answer.ok ? [answer.from, answer.prompt] : answer.error;
  };
  assert.deepEqual(await ask('sketched'), ['sketch', 'Mara, left.']);
  assert.match(asked[0]!.user, /^Characters in this shot .*: Mara\.\nDirector note — honour it exactly: lower\nTHE AUTHOR'S LINE .*"Mara waits"\n/);
  assert.deepEqual(await ask('still'), ['image', 'Mara, left.']);
  assert.equal(await ask('outside'), 'The image is outside the project.');
  assert.equal(await ask('lost'), 'Image file not found: stills/b.png');
  assert.equal(await ask('bare'), 'This shot has no image or sketch to read.');
  // Five shots were asked about and two requests made: the three refusals came before the model
  // was called.
  assert.equal(asked.length, 2);
});

test('a director style is found in the sentence around it', async (t) => {
  const { reply, generatePrompt } = await desk(t);
  reply(/Director-Preset/, { text: 'Here: {"name":"Noir","systemPrompt":"Du bist"} Enjoy!' });
  const answer = await generatePrompt('dark', 'claude-sonnet-5');
  assert.deepEqual(answer.ok && answer.preset, { name: 'Noir', systemPrompt: 'Du bist' });
  // A cut-off reply is reported as such, with the model's display name, and not as unreadable
  // JSON.
  reply(/Director-Preset/, { text: '{"name":', cutOff: true });
  assert.match(String(refusal(await generatePrompt('dark'))), /cut off at the length limit \(Sonnet 4\.6 \(balanced\)\)/);
});

test('headings are read a few at a time, and what was read stays when the rest fails', async (t) => {
  const { studio, reply, asked, titleShots, folder } = await desk(t);
  const sent: unknown[] = [];
  const page: Page = { send: (_channel, payload) => void sent.push(payload) };
  studio.page = () => page;
  // All shots share one code, so headings can be told apart by id alone.
  const shots = Array.from({ length: 13 }, (_, index) => ({ id: `s${index}`, code: 'SAME', src: 'stills/a.png' }));
  shots[1]!.src = 'stills/broken.png';
  // Keys are positions within a batch, counted from 1, and the broken picture keeps its place: "3"
  // means s2 although s1 was not sent. The 7 under "4" is no text and gives s3 no heading.
  const batch: Reply = { text: 'Sure: {"1":"Mara  waits. ","3":"The lamp","4":7}' };
  reply(/storyboard supervisor/, batch, { refused: true }, batch);
  const answer = await titleShots({ shots: [...shots, { id: 'bare', code: '', src: '' }] });
  assert.ok(answer.ok);
  assert.deepEqual(answer.titles, { s0: 'Mara waits', s2: 'The lamp', s12: 'Mara waits' });
  // Fourteen shots less three headings: s1, s3, s4 and s5 from the first batch, the six of the
  // refused second batch, and the shot without a picture, which the total of 13 leaves out.
  assert.equal(answer.skipped.length, 11);
  assert.deepEqual(sent, [6, 12, 13].map((done) => ({ done, total: 13 })));
  assert.deepEqual(await Promise.all(asked.map(async ({ body }) => (await picturesIn(body)).length)), [5, 6, 1]);

  reply(/storyboard supervisor/, batch, { error: { status: 401, type: 'authentication_error', message: 'invalid x-api-key' } });
  // Here done counts headings, 2, whereas the progress events counted the six shots gone through.
  const half = await titleShots({ shots });
  assert.deepEqual([half.ok, half.done, refusal(half)], [false, 2, 'invalid x-api-key']);

  // Nobody would put them on the board.
  asked.length = 0;
  reply(/storyboard supervisor/, () => {
    studio.page = () => null;
    return batch;
  });
  // The elements are evaluated from left to right, so asked is counted after the answer has come.
  assert.deepEqual([(await titleShots({ shots })).done, asked.length], [2, 1]);

  asked.length = 0;
  reply(/storyboard supervisor/, () => ({ ...batch, until: takeOverFilm(folder) }), batch);
  const lost = await titleShots({ shots });
  assert.match(String(refusal(lost)), /Another copy of the studio/);
  assert.deepEqual([lost.done, asked.length], [2, 1]);
});

test('inserts are placed by their keys, and a script has one bible', async (t) => {
  const { studio, reply, placeInserts, scriptBible } = await desk(t);
  reply(/film editor/, { text: 'Done: {"0-0":"LAMP"}' });
  const acts = [{ act: 0, mainShots: [{ code: 'LAMP', desc: '' }], inserts: [{ key: '0-0', code: 'HAND', desc: '' }] }];
  assert.deepEqual(await placeInserts(acts), { ok: true, map: { '0-0': 'LAMP' } });
  reply(/film editor/, { text: 'No idea' });
  assert.equal(refusal(await placeInserts(acts)), 'AI returned an unparseable mapping');

  reply(/CONTINUITY BIBLE/, { text: ' Mara: red coat\n' });
  const answer = await scriptBible({ scriptText: 'x'.repeat(200) });
  assert.equal(answer.ok && answer.bible, 'Mara: red coat');
  // The accepted length runs from 200, used just above, and is tried one below it and one above
  // 400,000.
  assert.match(String(refusal(await scriptBible({ scriptText: 'x'.repeat(400_001) }))), /\(400k characters\)/);
  assert.match(String(refusal(await scriptBible({ scriptText: 'x'.repeat(199) }))), /too short/);

  saveApiKey(studio, '');
  assert.equal(refusal(await placeInserts(acts)), 'no-key');
  assert.equal(refusal(await scriptBible({ scriptText: 'x'.repeat(200) })), 'No Anthropic API key. Set one in Settings.');
});

test('a page of a storyboard is read, or only its drawings are found', async (t) => {
  const { studio, reply, asked } = await desk(t);
  const order = { apiKey: 'key', imageDataUrl: 'data:image/png;base64,AAAA' };
  // The rows may come fenced, inside a sentence, under a key or as a single object; null and 7 are
  // dropped as no rows. In the last object the list [0,0,1,1] must not be mistaken for the list of
  // rows, which would leave none.
  const cases: [text: string, rows: number][] = [
    ['```json\n[{"shotId":"1"},null,7]\n```', 1], ['Here: [{},{}]. Done.', 2], ['{"rows":[{},{}]}', 2],
    ['Only {"shotId":"1","box":null} here', 1], ['{"shotId":"1","box":[0,0,1,1]}', 1], ['Nothing', 0],
  ];
  for (const [text, rows] of cases) {
    reply(/storyboard|STORYBOARD/, { text });
    assert.equal((await readStoryboardPage(studio.web, order)).rows.length, rows, text);
  }
  // The row without a shotId gets no line. The number 1 fits both the index of 73_01 in knownRows
  // and its place among the rows that are left.
  await readStoryboardPage(studio.web, { ...order, knownRows: [{}, { shotId: '73_01' }] });
  assert.match(asked.at(-1)!.user, /are:\n1\. 73_01\n\nReturn/);
  const sent = asked.length;
  // A line break inside the base64 text and a type that is no image are both rejected before a
  // request is made.
  for (const imageDataUrl of ['data:image/png;base64,AA\nAA', 'data:text/html;base64,AAAA']) {
    await assert.rejects(craftShotMotion(studio.web, { ...order, imageDataUrl }), { message: 'motion smith: invalid image data URL' });
  }
  assert.equal(asked.length, sent);
});
