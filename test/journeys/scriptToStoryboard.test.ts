import assert from 'node:assert/strict';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import type { Project } from '../../app/project/records.ts';
import { findBegun, forgetBegun, keepBegun, mannerOf } from '../../app/ai/storyboard/begun.ts';
import { partsOfScript } from '../../app/ai/storyboard/breakDown.ts';
import { boardShots } from '../../app/project/boardOrder.ts';
import { answer } from '../support/answer.ts';
import { gate } from '../support/gate.ts';
import { boardHands } from '../support/hands.ts';
import { languageModels, type Asked, type Reply } from '../support/languageModels.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';
import { screenplay, storyboardFrom } from '../support/screenplay.ts';

const BROKEN: Reply = { error: { status: 400, type: 'invalid_request_error', message: 'The prompt is not to my liking.' } };

/** The application with a small film open, and models that answer what is scripted. */
async function desk(t: TestContext) {
  const models = await languageModels(t);
  models.reply(/LOOK of the film/, { text: 'Cold teal, fine grain.' });
  const board = await openBoard(t, undefined, { services: models.services, pace: 0.01 });
  const { app, press } = board;
  const { page } = app;
  return {
    ...models, ...board, page,
    click: (selector: string) => page.locator(selector).click(),
    /** Opens the import with a script in it. */
    async begin(script: string): Promise<void> {
      await press('openAiImport');
      await page.locator('#ai-script').fill(script);
    },
    title: (words: string) => page.waitForFunction((words) => document.querySelector('#modal-ttl')?.textContent.includes(words), {}, words),
    notice: board.app.tells,
    text: (selector: string): Promise<string> => page.$eval(selector, ({ textContent }) => textContent),
  };
}

const outline = ({ acts }: Project): string[] => acts.map(({ title, layers }) => `${title}: ${layers.flatMap(({ shots }) => shots).length}`);

test('a script of twelve pages becomes a film of sixty shots, and a part that fails is read again alone', async (t) => {
  const { app, page, folder, asked, begin, click, notice, press, reply, text, title, writeOutside } = await desk(t);
  await app.api('saveApiKey', 'sk-ant-0123456789');
  reply(/SKRIPT/, storyboardFrom, BROKEN, storyboardFrom);
  await begin(screenplay(12));
  // Another one cuts the film meanwhile.
  await writeOutside((_, film) => void (film.cutGenre = 'horror'));
  await boardHands(page, ({ showResults }) => showResults());
  assert.equal(await page.$eval('#ai-cutgenre', (field) => (field as HTMLSelectElement).value), 'horror');
  assert.match(await text('#ai-stats'), /auto-split into 2 parts$/);
  assert.equal(await text('#ai-cost'), '2 requests to Claude');
  await click('#ai-go');
  await title('PARTIAL RESULT');
  assert.match(await text('#ai-run'), /Part\(s\) 2 of 2 failed:\s+The prompt is not to my liking/);

  // GENERATE may be meant to go on, and buys nothing twice unasked.
  await click('[data-click=renderAiImportStep1]');
  await click('#ai-go');
  assert.match(await answer(page, false), /paid for again/);
  await title('PARTIAL RESULT');

  // What was paid for outlives the page.
  await app.go('storyboard');
  await page.waitForSelector('.card');
  await press('openAiImport');
  await title('PARTIAL RESULT');
  await click('[data-click=retryFailedChunks]');
  await title('PREVIEW — 1 Acts · 60 Shots');
  assert.equal(asked.length, 3);
  assert.match(asked[2]!.user, /TEIL 2 VON 2: .* die Szenen 9–12 .* gibt es schon "ACT 1 — The Weak Light"/);

  await click('[data-a0="s:append"]');
  await notice('APPENDED');
  const film = await readFilm(folder);
  assert.deepEqual(outline(film), ['ACT 1: 5', 'ACT 2 — The Weak Light: 60']);
  assert.deepEqual([...new Set(boardShots(film).slice(5).map(({ sceneNum }) => sceneNum))].length, 12);
  await press('doUndo');
  await until('the film is as it was', async () => (await readFilm(folder)).acts.length === 1);
  await press('openAiImport');
  await title('Step 1/3');
});

test('what another door has read of a script is shown before anything is ordered, and is in the film once', async (t) => {
  const { app, page, folder, asked, begin, click, notice, press, reply, text, title, writeOutside } = await desk(t);
  await app.api('saveApiKey', 'sk-ant-0123456789');
  reply(/SKRIPT/, storyboardFrom);
  const script = screenplay(24);
  const read = partsOfScript({ script }).map(({ text }): unknown => JSON.parse(storyboardFrom({ user: `SKRIPT:\n\n${text}\n\nWICHTIG` } as Asked).text!));
  const manner = mannerOf({ systemPrompt: 'In one take.', additionalContext: 'CONTINUITY BIBLE\nNela: red coat\nMood: cold' });
  const readElsewhere = (parts: number) => keepBegun(folder, script, manner, read.slice(0, parts));
  await readElsewhere(1);
  await begin(script);
  await click('#ai-go');
  await title('PARTIAL RESULT');
  await click('[data-click=renderAiImportStep1]');
  await readElsewhere(2);
  await click('#ai-go');
  await title('PARTIAL RESULT');
  assert.match(await text('#ai-run'), /Part\(s\) 3 of 3/);
  assert.equal(asked.length, 0);
  await click('[data-click=retryFailedChunks]');
  await title('PREVIEW — 1 Acts · 120 Shots');
  assert.deepEqual(asked.map(({ system }) => system.startsWith('In one take.')), [true]);

  // The other door has brought it in.
  await forgetBegun(folder, script);
  await writeFile(join(folder, 'script.txt'), script);
  await writeOutside((_, film) => void (film.ai.script = { file: 'script.txt', importedAt: '', scenes: [] }));
  await click('[data-a0="s:append"]');
  assert.match(await answer(page, false), /in the film already/);
  // Whoever asks again, having seen it, wants another answer, but may not know that it is in the film.
  await click('[data-click=renderAiImportStep1]');
  await click('#ai-go');
  assert.match(await answer(page, true), /in the film already/);
  await title('PREVIEW — 1 Acts · 120 Shots');
  assert.equal(asked.length, 4);
  assert.equal((await findBegun(folder, script))?.answers.length, 3);
  await click('[data-a0="s:append"]');
  await notice('APPENDED');
  assert.equal(await findBegun(folder, script), undefined);
  assert.equal(boardShots(await readFilm(folder)).length, 125);
  await until('its bible is saved', async () => (await readFilm(folder)).ai.image?.characterContext === 'Nela: red coat\nMood: cold');
  await press('openAiImport');
  await title('Step 1/3');
});

test('a part that comes when its page has gone is found there, and the rest is read in its style', async (t) => {
  const { app, page, folder, asked, begin, click, notice, press, reply, title } = await desk(t);
  await app.api('saveApiKey', 'sk-ant-0123456789');
  const gone = gate();
  reply(/SKRIPT/, (question) => ({ ...storyboardFrom(question), until: gone.opened }), storyboardFrom);
  const script = screenplay(12);
  await app.api('savePrompt', 'own', { name: 'Own', description: '', systemPrompt: 'In one take.' });
  await begin(script);
  await page.select('#ai-preset', 'own');
  await click('#ai-go');
  await until('a part is asked for', () => asked.length === 1);
  await app.go('storyboard');
  await app.api('deletePrompt', 'own');
  gone.open();
  await until('it has come', async () => (await findBegun(folder, script)) !== undefined);
  await page.waitForSelector('.card');
  await press('openAiImport');
  await title('PARTIAL RESULT');
  await click('[data-click=retryFailedChunks]');
  await title('PREVIEW — 1 Acts · 60 Shots');
  assert.deepEqual(asked.map(({ system }) => system.startsWith('In one take.')), [true, true]);

  // One of its parts is read once more, and the other stays.
  await click('[data-click=renderAiImportStep1]');
  await page.select('#ai-preset', 'zolt-horror-dop');
  await page.locator('#ai-parts').fill('2');
  await click('#ai-go');
  await title('PREVIEW — 1 Acts · 60 Shots');
  assert.equal(asked.length, 3);

  // What was to be replaced stays when nothing new comes.
  reply(/SKRIPT/, BROKEN);
  await click('[data-click=renderAiImportStep1]');
  await click('#ai-go');
  await notice('the last result stays: The prompt is not to my liking');
  await title('PREVIEW — 1 Acts · 60 Shots');

  // Of another answer it is the new part that is found, not the one that it was to replace.
  const goneAgain = gate();
  reply(/SKRIPT/, (question) => ({ ...storyboardFrom(question), until: goneAgain.opened }), storyboardFrom);
  await click('[data-click=renderAiImportStep1]');
  await click('[data-a0="b:true"]');
  await click('#ai-go');
  await until('its first part is asked for', () => asked.length === 5);
  await app.go('storyboard');
  await page.waitForSelector('.card');
  await press('openAiImport');
  await title('GENERATING');
  goneAgain.open();
  await title('PARTIAL RESULT');
  await click('[data-click=retryFailedChunks]');
  await title('PREVIEW — 1 Acts · 60 Shots');
  assert.equal(asked.length, 6);
});

test('why a script could not be read is told also where its page has gone meanwhile', async (t) => {
  const { app, page, asked, begin, click, press, reply, text, title } = await desk(t);
  await app.api('saveApiKey', 'sk-ant-0123456789');
  const [early, late] = [gate(), gate()];
  reply(/SKRIPT/, { refused: true, until: early.opened }, { text: 'No idea.', until: late.opened });
  const script = screenplay(1);
  const leave = async (): Promise<void> => {
    await app.go('storyboard');
    await page.waitForSelector('.card');
  };
  await begin(script);
  await click('#ai-go');
  await until('it is asked for', () => asked.length === 1);
  await leave();
  early.open();
  await until('it has failed', async () => !(await app.api('scriptInHand', script)).since);
  await press('openAiImport');
  await title('ERROR');
  assert.match(await text('#ai-run'), /declined/);

  await click('[data-click=retryFailedChunks]');
  await until('it is asked for again', () => asked.length === 2);
  await leave();
  await press('openAiImport');
  await title('GENERATING');
  late.open();
  await title('ERROR');
  assert.match(await text('#ai-run'), /JSON/);
});

test('reading goes on without its dialog, stops behind the part under way, and goes on again', async (t) => {
  const { app, page, folder, asked, begin, click, describe, notice, press, reply, text, title } = await desk(t);
  await app.api('saveApiKey', 'sk-ant-0123456789');
  const stopped = gate();
  reply(/SKRIPT/, (question) => ({ ...storyboardFrom(question), thinking: ['Hm.', 'So.'], until: stopped.opened }));
  await begin(screenplay(24));
  const { cutGenre } = await readFilm(folder);
  await page.select('#ai-cutgenre', 'horror');
  await click('#ai-go');
  await title('GENERATING');
  await click('[data-click=closeDialog][autofocus]');
  await describe(0, 'Typed while a model thinks');
  assert.equal(await app.close(), false);
  assert.equal(app.dialogs.asked.at(-1)!.question.title, 'Something is not finished yet');
  await press('openAiImport');
  await click('[data-click=cancelChunkGen]');
  stopped.open();
  await notice('Cancelled — kept 1 part(s)');
  await title('PREVIEW — 1 Acts · 40 Shots');
  assert.match(await text('#ai-run .notice'), /Part\(s\) 2, 3 of 3 are not in it/);
  assert.equal(asked.length, 1);

  // An answer that is cut off is asked for once more, with less in it.
  const gone = gate();
  reply(/SKRIPT/, (question) => ({ ...storyboardFrom(question), cutOff: true, until: gone.opened }), storyboardFrom);
  await click('[data-click=retryFailedChunks]');
  await until('it is asked for', () => asked.length === 2);
  await app.go('storyboard');
  await page.waitForSelector('.card');
  await press('openAiImport');
  await title('GENERATING');
  gone.open();
  await title('PARTIAL RESULT');
  await click('[data-click=retryFailedChunks]');
  await title('PREVIEW — 1 Acts · 120 Shots');
  assert.deepEqual(asked.map(({ user }) => /TEIL (\d)/.exec(user)?.[1]), ['1', '2', '2', '3']);

  const target = join(app.documents, 'The Weak Light');
  await mkdir(target);
  app.dialogs.answers.push(target);
  await Promise.all([page.waitForNavigation(), click('[data-a0="s:newProject"]')]);
  await page.waitForFunction(() => document.body.textContent.includes('The Weak Light'));
  const made = await readFilm(target);
  assert.deepEqual([outline(made), made.cutGenre], [['ACT 1 — The Weak Light: 120'], 'horror']);
  assert.equal((await readFilm(folder)).cutGenre, cutGenre, 'the story went into another film');
});

test('a storyboard takes the place of the film’s own, with the bible as the user left it', async (t) => {
  const { app, page, folder, asked, begin, click, notice, press, reply, text } = await desk(t);
  await press('openAiImport');
  assert.match(await answer(page, false), /No Anthropic or OpenAI API key/);
  const reopened = gate();
  reply(/CONTINUITY BIBLE from/, { text: 'Nela: red coat\nMood: cold', until: reopened.opened });
  reply(/SKRIPT/, storyboardFrom);

  // Whoever leaves to store the missing key finds the script again.
  await app.api('saveOpenaiKey', 'sk-0123456789');
  await begin(`Our approach: calm.\nSpot 1 (0:30)\n${screenplay(1)}\nSpot 2 (1:00)\n${screenplay(2)}`);
  assert.match(await text('#ai-cost'), /ChatGPT/);
  await click('#ai-bible-btn');
  const [, question] = await Promise.all([page.waitForNavigation(), answer(page, true)]);
  assert.match(question, /No Anthropic API key/);
  await app.api('saveApiKey', 'sk-ant-0123456789');
  await app.go('storyboard');
  await page.waitForSelector('.card');
  await press('openAiImport');

  await page.waitForSelector('#ai-film');
  await page.select('#ai-film', '1');
  assert.match(await text('#ai-stats'), /target 1:00$/);
  await page.locator('#ai-bible-btn').click({ count: 2 });
  await until('the bible is asked for', async () => asked.length === 1);
  const reopen = async (): Promise<void> => {
    await page.keyboard.press('Escape');
    await press('openAiImport');
    await page.waitForSelector('#ai-ctx');
  };
  await page.keyboard.press('Escape');
  await press('goProjects');
  assert.match(await answer(page, false), /The bible is still being written/);
  // It finds its place in whichever dialog is open by then.
  await reopen();
  reopened.open();
  await notice('BIBLE WRITTEN');
  await reopen();
  assert.equal(asked.length, 1);
  const notes = await page.$eval('#ai-ctx', (field) => (field as HTMLTextAreaElement).value);
  await page.locator('#ai-ctx').fill(notes.replace('red', 'yellow'));
  await page.select('#ai-cutgenre', 'action');
  await click('#ai-go');
  await click('[data-a0="s:replace"]');
  await answer(page, true);
  await notice('REPLACED');
  await until('the bible is saved', async () => (await readFilm(folder)).ai.image?.characterContext === 'Nela: yellow coat\nMood: cold');
  assert.deepEqual(outline(await readFilm(folder)), ['ACT 1 — The Weak Light: 10']);
  await until('the cut style is saved', async () => (await readFilm(folder)).cutGenre === 'action');

  // Corrected in the film since, it is the corrected one that the next script goes by.
  await press('openContextBrain');
  await page.locator('#cb-bible').fill('Nela: green coat');
  await click('[data-click=saveContextBrain]');
  await notice('CONTEXT SAVED');
  await press('openAiImport');
  await page.waitForFunction(() => /in every shot:\nNela: green coat$/.test(document.querySelector<HTMLTextAreaElement>('#ai-ctx')?.value ?? ''));
});

test('a newer script stands in front of the last result, which takes the bible along that was written since', async (t) => {
  const { app, page, folder, begin, click, notice, press, reply, title } = await desk(t);
  await app.api('saveApiKey', 'sk-ant-0123456789');
  reply(/SKRIPT/, storyboardFrom);
  const written = gate();
  reply(/CONTINUITY BIBLE from/, { text: 'Nela: red coat\nMood: cold', until: written.opened });
  await begin(screenplay(1));
  await click('#ai-go');
  await title('PREVIEW');
  await click('[data-click=renderAiImportStep1]');
  await page.locator('#ai-script').fill(screenplay(2));
  await page.keyboard.press('Escape');
  await press('openAiImport');
  await title('Step 1/3');
  await page.locator('#ai-script').fill(screenplay(1));
  await click('#ai-bible-btn');
  await click('[data-click=renderAiRun]');
  await title('PREVIEW');
  await click('[data-a0="s:append"]');
  await notice('The bible of this script is still being written');
  written.open();
  await notice('BIBLE WRITTEN');
  await click('[data-a0="s:append"]');
  await notice('APPENDED');
  await until('the bible is saved', async () => (await readFilm(folder)).ai.image?.characterContext === 'Nela: red coat\nMood: cold');
  // All of it is in the film, so the next script begins with an empty page.
  await press('openAiImport');
  await title('Step 1/3');
  assert.equal(await page.$eval('#ai-script', (field) => (field as HTMLTextAreaElement).value), '');
});

test('a breakdown that was paid for outlives a power cut', async (t) => {
  const { app, page, begin, click, press, reply, title } = await desk(t);
  await app.api('saveApiKey', 'sk-ant-0123456789');
  reply(/SKRIPT/, storyboardFrom);
  await begin(screenplay(1));
  await click('#ai-go');
  await title('PREVIEW');
  // The same script, to be read in another way.
  await click('[data-click=renderAiImportStep1]');
  await page.locator('#ai-ctx').fill('No music.');
  await page.keyboard.press('Escape');
  await press('openAiImport');
  await page.waitForSelector('#ai-ctx');
  assert.equal(await page.$eval('#ai-ctx', (field) => (field as HTMLTextAreaElement).value), 'No music.');
  await app.kill();
  await app.restart();
  await app.api('login', 'Owner', 'long enough');
  const [film] = await app.api('listProjects');
  await app.api('openProject', film!.id, { stay: true });
  await app.go('storyboard');
  await app.page.waitForSelector('.card');
  await press('openAiImport');
  await app.page.waitForFunction(() => document.querySelector('#modal-ttl')?.textContent.includes('PREVIEW — 1 Acts · 5 Shots'));
});
