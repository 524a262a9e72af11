import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { cp, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { boardShots } from '../../app/project/boardOrder.ts';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { runFfmpeg, runFfmpegCapture } from '../../app/render/ffmpeg/run.ts';
import { gate } from '../support/gate.ts';
import { boardHands } from '../support/hands.ts';
import { languageModels } from '../support/languageModels.ts';
import { sound } from '../support/media.ts';
import { hearsStop, readFilm } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';
import { startApp } from '../support/startApp.ts';

/** The sample film on the board, with the dialog for its final cut open. */
async function editing(t: TestContext, keys = false, narrationVoiceId = '') {
  const providers = await startProviders(t);
  const models = await languageModels(t);
  const folder = join(await mkdtemp(join(tmpdir(), 'zemro-cut-journey-')), 'Sample');
  await cp('app/sample-project', folder, { recursive: true });
  await writeFile(join(folder, PROJECT_FILE), JSON.stringify({ ...(await readFilm(folder)), narrationVoiceId }));
  const app = await startApp({ user: true, project: folder, services: { ...providers.services, ...models.services }, pace: 0 });
  t.after(async () => {
    await app.dispose();
    await rm(join(folder, '..'), { recursive: true, force: true });
  });
  const { page } = app;
  if (keys) {
    await app.api('elevenlabsSaveKey', 'xi-0123456789');
    await app.api('saveApiKey', 'sk-ant-0123456789');
  }
  const click = (selector: string) => page.locator(selector).click();
  const open = async (): Promise<void> => {
    await click('[data-a0="s:tl-menu-film"]');
    await click('[data-click=tlFinalCut]');
    await page.waitForSelector('#fc-res');
  };
  await page.waitForSelector('.card');
  await click('#app-header [data-click=openTimeline]');
  await click('[data-click=tlTakeLayers]');
  await open();
  return {
    ...models, providers, app, page, folder, click, open,
    film: join(folder, 'Sample_cut.mp4'),
    choose: (id: string, value: string) => page.select(`#${id}`, value),
    notice: app.tells,
  };
}

/** Its frames, and what each of its streams is: a language for subtitles. */
async function probe(film: string): Promise<{ frames: number; streams: string[] }> {
  const { err } = await runFfmpegCapture('ffmpeg', ['-i', film, '-map', '0:v', '-c', 'copy', '-f', 'null', '-']);
  const streams = [...err.split('Output')[0]!.matchAll(/Stream #0:\d+\S*?(?:\((\w+)\))?: (\w+)/g)];
  return { frames: Number(err.match(/frame=\s*\d+/g)?.at(-1)?.slice(6)), streams: streams.map(([, language, kind]) => (kind === 'Subtitle' ? language! : kind!)) };
}

test('without any key the sample film becomes a film, as long as its style says', async (t) => {
  const { app, choose, click, film, folder, notice, page } = await editing(t);
  const figures = (): Promise<string> => page.$eval('.modal-foot', ({ textContent }) => textContent);
  await choose('fc-res', '854x480');
  await choose('fc-cut', 'action');
  assert.match(await figures(), /≈ 0m [12]\ds/);
  // Its shots take 52 seconds, some of which they share.
  await choose('fc-cut', 'drama');
  assert.match(await figures(), /≈ 0m 50s/);
  await choose('fc-fps', '30');
  assert.match(await figures(), /≈ 0m 51s/);
  await choose('fc-fps', '24');
  await choose('fc-cut', 'uniform');
  assert.match(await figures(), /8 still-only shots\s*≈ 0m 40s/);
  app.dialogs.answers.push(film);
  await click('[data-click=startFinalCut]');
  await notice(/^✓ EDITING DONE — 0 clips \+ 8 stills · 40s$/);

  const stored = await readFilm(folder);
  assert.equal(stored.cutGenre, 'uniform');
  // Nobody speaks in it, so its lines take no time.
  const items = boardShots(stored).map((shot) => ({ ...shot, vo: '' }));
  const plan = await app.api('cutPlan', { items, key: 'uniform' });
  const seconds = plan.ok ? plan.items.reduce((sum, { duration }) => sum + duration, 0) : 0;
  const { frames, streams } = await probe(film);
  assert.ok(Math.abs(frames - seconds * 24) <= 1, `${frames} frames in place of ${seconds * 24}`);
  assert.deepEqual(streams, ['Video', 'Audio']);
});

for (const hasAccount of [false, true]) {
  test(`a spoken film that was handed on is heard ${hasAccount ? 'with another account, which lacks its narrator' : 'without an account for voices'}`, async (t) => {
    const { app, choose, click, film, folder, notice, open, page, providers } = await editing(t, hasAccount, 'of-another-account');
    await writeFile(join(folder, 'spoken.mp3'), await sound());
    await boardHands(page, ({ edit, openProject }) => edit('Speak', () => {
      for (const shot of openProject().acts.flatMap(({ layers }) => layers.flatMap(({ shots }) => shots))) Object.assign(shot, { vo: '', voSpeaker: '' });
      const [one, other, unseen] = openProject().acts[0]!.layers[0]!.shots;
      Object.assign(one!, { vo: 'The wire sings.', voAudio: 'spoken.mp3' });
      Object.assign(other!, { vo: 'Nobody has read this.', voAudio: '' });
      Object.assign(unseen!, { vo: 'Nobody sees this.', voAudio: 'spoken.mp3', src: '' });
    }));
    await click('.modal-foot [data-click=closeDialog]');
    await open();
    await page.waitForSelector('#fc-voices:enabled');
    await choose('fc-res', '854x480');
    assert.equal(await page.$eval('#fc-lines-hint', (hint) => hint.checkVisibility()), false);
    await click('#fc-voices');
    assert.equal(await page.$eval('#fc-lines-hint', (hint) => hint.checkVisibility()), true);
    app.dialogs.answers.push(film);
    providers.next('order', { status: 404, body: { detail: { status: 'voice_not_found', message: 'No such voice.' } } });
    await click('[data-click=startFinalCut]');
    const asks = (words: string) => page.waitForFunction((words) => document.querySelector('.modal.small')?.textContent.includes(words), {}, words);
    for (const question of hasAccount ? ['Generate 1 AI voice line(s)', 'No such voice.'] : []) {
      await asks(question);
      await click('.modal.small [data-click=answerQuestion]');
    }
    await notice(/7 stills .*🎙 1 voice/);
    await page.waitForFunction(() => /neither a clip nor a still yet: S03\..*no recording yet/.test(document.querySelector('.cut-notices')?.textContent ?? ''));
  });
}

test('voices are made once and paid for when agreed to, and subtitles come in several languages', async (t) => {
  const { app, choose, click, film, folder, notice, open, page, providers, reply } = await editing(t, true, 'of-another-account');
  reply(/Deutsch/, ({ user }) => ({ text: user.replace(/^(\d+\.).*$/gm, '$1 Auf Deutsch.') }));
  await page.waitForSelector('#fc-voices:enabled');
  assert.equal(await page.$eval('#fc-narrator', (select) => (select as HTMLSelectElement).value), 'of-another-account');
  assert.match(await page.$eval('#fc-vo-coverage', ({ textContent }) => textContent), /lacks the voice of .*the narrator/);
  await choose('fc-narrator', '29vD33N1CtxCmqQRPOHJ');
  const make = async (): Promise<void> => {
    await choose('fc-res', '854x480');
    for (const id of ['fc-voices', 'fc-lang-de']) await click(`#${id}`);
    app.dialogs.answers.push(film);
    await click('[data-click=startFinalCut]');
  };
  await make();
  await page.waitForFunction(() => document.querySelector('.modal.small')?.textContent.includes('Generate 4 AI voice line(s)'));
  assert.deepEqual(providers.orders, []);
  await click('[data-click=answerQuestion]');
  await notice(/8 stills · .* · Drama · hard cuts · 🎙 4 voice\(s\) · subtitles — 1 track\(s\): de$/);
  assert.deepEqual((await probe(film)).streams, ['Video', 'Audio', 'ger']);
  assert.match(await readFile(film.replace('.mp4', '.de.srt'), 'utf8'), /Auf Deutsch\./);
  const spoken = providers.orders.length;
  assert.equal((await readFilm(folder)).narrationVoiceId, '29vD33N1CtxCmqQRPOHJ');

  await open();
  await page.waitForSelector('#fc-voices:enabled');
  await make();
  await notice(/🎙 4 voice/);
  assert.equal(providers.orders.length, spoken);
});

test('from the dialog a style is learned, and lines are written and spoken', async (t) => {
  const { app, choose, click, folder, open, page, providers, reply } = await editing(t, true);
  const status = (id: string, words: string) => page.waitForFunction((id, words) => document.getElementById(id)?.textContent === words, {}, id, words);
  const reference = join(folder, 'reference.mp4');
  const colours = ['red', 'blue', 'green'].flatMap((name) => ['-f', 'lavfi', '-i', `color=${name}:s=160x90:r=24:d=2`]);
  await runFfmpeg('ffmpeg', [...colours, '-filter_complex', 'concat=n=3', reference]);
  reply(/film editor/, { text: '{"name":"Pulse","description":"Even and patient."}' });
  app.dialogs.answers.push([reference]);
  await click('#fc-learn-btn');
  await status('fc-cut-hint', 'Learned from “reference.mp4” — Even and patient.');

  reply(/spoken track/, { text: '[{"i":1,"vo":"The wire sings.","speaker":"NARRATOR"}]' });
  await page.waitForSelector('#fc-voices:enabled');
  await click('[data-click=fcAutoVO]');
  await status('fc-vo-msg', '✓ wrote VO for 1 of 4 silent shot(s)');
  await choose('fc-narrator', '29vD33N1CtxCmqQRPOHJ');
  providers.next('order', { status: 400, body: { detail: { status: 'no', message: 'The voice rests.' } } });
  await click('[data-click=fcGenerateVoices]');
  await click('[data-click=answerQuestion]');
  await status('fc-vo-cost', '⚠ 4 voice(s) generated · 1 failed (S01) — why: The voice rests.');
  const spoken = boardShots(await readFilm(folder)).filter(({ voAudio }) => voAudio);
  assert.deepEqual(spoken.map(({ code }) => code), ['S02', 'S04', 'S05', 'S08']);

  await click('.modal-foot [data-click=closeDialog]');
  await open();
  assert.ok((await page.$$eval('#fc-cut option', (options) => options.map(({ textContent }) => textContent))).includes('Pulse'));
});

test('a film that is stopped, while it is spoken or rendered, leaves nothing behind', async (t) => {
  const { app, choose, click, film, folder, notice, open, page, providers } = await editing(t, true);
  const before = await readdir(folder);
  await page.waitForSelector('#fc-voices:enabled');
  await choose('fc-narrator', '29vD33N1CtxCmqQRPOHJ');
  await click('#fc-voices');
  const stopped = gate();
  providers.next('order', { until: stopped.opened });
  await click('[data-click=startFinalCut]');
  await click('[data-click=answerQuestion]');
  await providers.once('order');
  await click('[data-click=cancelFinalCut]');
  await hearsStop(app);
  stopped.open();
  await notice(/^■ EDITING CANCELLED$/);
  assert.deepEqual(app.dialogs.asked, []);

  await open();
  await choose('fc-res', '3840x2160');
  app.dialogs.answers.push(film);
  await click('[data-click=startFinalCut]');
  await page.waitForFunction(() => (document.querySelector<HTMLProgressElement>('#fc-bar')?.value ?? 0) > 2);
  await click('[data-click=cancelFinalCut]');
  await notice(/^■ EDITING CANCELLED$/);
  assert.ok(!existsSync(film));
  assert.deepEqual((await readdir(folder)).filter((name) => !before.includes(name) && !/^(ai-voice|backups|\.)/.test(name)), []);
});
