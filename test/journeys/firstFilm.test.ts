import assert from 'node:assert/strict';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { boardShots } from '../../app/project/boardOrder.ts';
import { languageModels } from '../support/languageModels.ts';
import { readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';
import { screenplay, storyboardFrom } from '../support/screenplay.ts';
import { startApp } from '../support/startApp.ts';

/** The desk of somebody who has no film yet, with stand-ins for the services. */
async function desk(t: TestContext) {
  const [providers, models] = [await startProviders(t), await languageModels(t)];
  const app = await startApp({ user: true, services: { ...providers.services, ...models.services }, pace: 0.01 });
  t.after(() => app.dispose());
  const { page } = app;
  await page.setViewport({ width: 900, height: 600 });
  await app.go('create');
  await page.waitForSelector('#keys .key');
  const isShown = (selector: string) => page.$eval(selector, (element) => element.checkVisibility());
  return {
    ...models, app, page, providers,
    click: (selector: string) => page.locator(selector).click(),
    notice: (words: string) => page.waitForFunction((words) => document.querySelector('.toasts')?.textContent.includes(words), {}, words),
    title: (words: string) => page.waitForFunction((words) => document.querySelector('#sheet-title')?.textContent.includes(words), {}, words),
    idle: () => until('the desk is idle', async () => !(await isShown('#work'))),
    noSheet: () => until('the sheet is closed', async () => !(await isShown('#sheet'))),
  };
}

test('a first film is made from the desk alone', async (t) => {
  const { app, page, providers, click, idle, notice, noSheet, title } = await desk(t);
  const { keyboard } = page;

  // By keys alone: a new, empty film and its first shot.
  await page.focus('#jogface');
  await keyboard.press('Enter');
  await title('NEW FILM');
  await page.focus('[data-click=openBlankBoardSheet]');
  await keyboard.press('Enter');
  await title('BLANK STORYBOARD');
  await keyboard.press('Enter');
  await notice('Please enter a name.');
  await keyboard.type('Night Ferry');
  await keyboard.press('Enter');
  await page.waitForSelector('#sh-desc');
  await page.locator('#sh-desc').fill('A ferry leaves in the fog.');
  await click('[data-click=saveShotSheet]');
  await notice('Saved.');
  await click('[data-click=addCreateShot]');
  await page.waitForSelector('#sh-desc');
  await page.locator('#sh-desc').fill('NAH');
  await click('[data-click=saveShotSheet]');
  await notice('Saved.');
  const folder = (await app.api('getProjectFolder'))!;
  const shots = async () => boardShots(await readFilm(folder));
  assert.deepEqual((await shots()).map(({ desc }) => desc), ['A ferry leaves in the fog.', 'NAH']);

  // The first still asks for a key, and the service says whether it is one.
  await click('.detent:nth-child(2)');
  await page.keyboard.press('Home');
  await click('[data-click=genImage]');
  await notice('No key stored yet');
  await page.locator('#su-key').fill('a-wrong-key-0000');
  await click('[data-click=setupTest]');
  await notice('The key was not accepted');
  await page.locator('#su-key').fill('a-good-key-0000');
  await click('[data-click=setupTest]');
  await notice('Connected');
  await click('[data-click=closeSheet]');

  await click('[data-click=genImage]');
  await title('GENERATE IMAGE · A FERRY LEAVES IN THE FOG');
  await page.locator('#sh-desc').fill('A ferry leaves at dawn.');
  await click('[data-click=sheetGenerate]');
  await notice('Image done.');
  assert.match(String(providers.orders.at(-1)!.input.prompt), /A ferry leaves at dawn/);

  await click('.detent:nth-child(3)');
  await click('[data-click=genVideo]');
  await title('ANIMATE');
  await page.locator('#sh-motion').fill('The fog closes behind it.');
  await click('[data-click=sheetVideoGenerate]');
  await notice('Clip done.');
  await idle();
  const [ferry] = await shots();
  assert.ok(ferry!.src && ferry!.video);
  assert.deepEqual([ferry!.motionPrompt, ferry!.desc], ['The fog closes behind it.', 'A ferry leaves at dawn.']);

  await click('.detent:nth-child(4)');
  const film = join(app.documents, 'night-ferry.mp4');
  app.dialogs.answers.push(film);
  await click('[data-click=exportFilm]');
  await notice('Film done');
  const stills = join(app.documents, 'stills');
  await mkdir(stills);
  app.dialogs.answers.push(stills);
  await click('[data-click=exportTarget][data-a0="n:2"]');
  await notice('1 images written out.');
  await noSheet();
});

test('a script that was paid for is offered until it is in a film, and is never read twice', async (t) => {
  const { app, asked, reply, click, idle, title } = await desk(t);
  const script = join(app.documents, 'weak-light.txt');
  await writeFile(script, screenplay(12));
  await app.api('saveOpenaiKey', 'sk-0123456789');
  reply(/SKRIPT/, storyboardFrom);

  await click('#keys [data-click=openNewFilmSheet]');
  // The question for a folder is dismissed.
  app.dialogs.answers.push([script]);
  await click('[data-click=newFilm]');
  await title('STORYBOARD READY');
  await idle();
  assert.equal(asked.length, 2);

  await app.kill();
  await app.restart();
  await app.api('login', 'Owner', 'long enough');
  await app.go('create');
  const { page } = app;
  await page.waitForFunction(() => document.querySelector('#jogC')?.textContent === 'SAVE DRAFT');
  await page.click('#toworkspace');
  await page.waitForFunction(() => document.querySelector('#sheet-title')?.textContent === 'STORYBOARD READY');
  const folder = join(app.documents, 'The Weak Light');
  await mkdir(folder);
  app.dialogs.answers.push(folder);
  await page.click('[data-click=saveNewFilmDraft]');
  await page.waitForFunction(() => document.querySelector('#projname')?.textContent === 'THE WEAK LIGHT');
  assert.equal(boardShots(await readFilm(folder)).length, 60);
  assert.equal(asked.length, 2);
  await app.go('create');
  await page.waitForSelector('.frame');
  await page.click('#keys [data-click=backToFilms], #projname');
  await page.waitForFunction(() => document.querySelector('#jogC')?.textContent === 'NEW FILM');
});
