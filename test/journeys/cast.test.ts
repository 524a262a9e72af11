import assert from 'node:assert/strict';
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { LOCK_FILE } from '../../app/project/projectFile/lock.ts';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { answer } from '../support/answer.ts';
import { gate } from '../support/gate.ts';
import { languageModels } from '../support/languageModels.ts';
import { hearsStop, openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';

/** A film of Mara and Jonas with its library open, and services that make sheets. */
async function openLibrary(t: TestContext) {
  const [providers, models] = [await startProviders(t), await languageModels(t)];
  const board = await openBoard(t, async (_shots, folder) => cp('app/sample-project/storyboard', join(folder, 'refs'), { recursive: true }), {
    services: { ...providers.services, ...models.services },
    pace: 0,
  });
  const { app, folder } = board;
  const { page } = app;
  await app.api('saveProviderKey', 'atlas', 'a-key');
  await app.api('elevenlabsSaveKey', 'a-key');
  await app.api('saveApiKey', 'sk-ant-0123456789');
  models.reply(/return STRICT JSON/, { text: '{"name": "Nela", "description": "woman, 34, yellow oilskin coat", "views": {}}' });
  await board.press('openCharactersLibrary');
  await page.waitForSelector('.person');
  return {
    ...board, page, providers,
    click: (selector: string) => page.locator(selector).click(),
    people: async () => (await readFilm(folder)).characters,
    says: (selector: string, words: string) =>
      page.waitForFunction((selector, words) => document.querySelector(selector)?.textContent.includes(words), {}, selector, words),
    gone: (selector: string) => page.waitForFunction((selector) => !document.querySelector(selector), {}, selector),
    /** Orders front, side, back and face. */
    async makeSheet(concept = 'a keeper'): Promise<void> {
      await page.locator('[data-click=openCharSheetGen]').click();
      await page.locator('#csg-concept').fill(concept);
      for (const view of ['three-quarter', 'full-body']) await page.click(`#csg-v-${view}`);
      await page.click('#csg-go');
    },
  };
}

test('whoever is changed by keys alone is changed on disk and on the cards of the shots', async (t) => {
  const { app, click, folder, gone, page, people, says } = await openLibrary(t);
  const { keyboard } = page;
  await page.focus('.person [data-click=editChar]');
  await keyboard.press('Enter');
  await page.waitForSelector('#ce-name:focus');
  await keyboard.type('Maren');
  await says('#ce-voices', 'Mara · british · female');
  await page.select('#ce-voice', '21m00Tcm4TlvDq8ikWAM');
  await page.focus('[data-click=saveCharFromEditor]');
  await keyboard.press('Enter');
  await gone('#ce-name');
  await says('.toast.error', 'still have the old name');
  const [maren] = await people();
  assert.deepEqual([maren!.name, maren!.voiceId], ['Maren', '21m00Tcm4TlvDq8ikWAM']);
  await says('.person h3', 'Maren');
  assert.match(await page.$eval('.card', (card) => card.outerHTML), /Maren/);

  app.dialogs.answers.push(['S01.webp', 'S02.webp'].map((name) => join(folder, 'refs', name)));
  await page.focus('.person .photo-add');
  await keyboard.press('Enter');
  await page.waitForFunction(() => document.querySelectorAll('.person:first-child .photo').length === 3);
  assert.equal(await page.evaluate(() => document.activeElement?.className), 'photo-add');
  await page.focus('.person .photo');
  await keyboard.press('Enter');
  await says('.cast-viewer p', '1 / 3');
  await keyboard.press('ArrowLeft');
  await says('.cast-viewer p', '3 / 3');
  await keyboard.press('Escape');
  assert.equal(await page.evaluate(() => document.activeElement?.className), 'photo');
  await page.focus('.person .ref-remove');
  await keyboard.press('Enter');
  await answer(page, true);
  await until('one reference is gone', async () => (await people())[0]!.references.length === 2);

  await click('.person [data-click=deleteChar]');
  assert.match(await answer(page, true), /Delete "Maren"/);
  await says('.person h3', 'Jonas');
  const { acts } = await readFilm(folder);
  assert.ok(!JSON.stringify(acts).includes(`"${maren!.id}"`));
});

test('a sheet stopped during its third view makes somebody of three', async (t) => {
  const { app, click, gone, makeSheet, page, people, providers } = await openLibrary(t);
  const stopped = gate();
  providers.next('download', {}, {}, { until: stopped.opened });
  await makeSheet();
  await providers.once('download', 3);
  await click('[data-click=csgCancel]');
  await hearsStop(app);
  stopped.open();
  await gone('#csg-go');
  await app.tells(/"Nela" created — 3 view\(s\), 1 failed/);
  const nela = (await people()).at(-1)!;
  assert.deepEqual([nela.name, nela.description, nela.color], ['Nela', 'woman, 34, yellow oilskin coat', '#7CFF6B']);
  assert.deepEqual(nela.references.map((path) => path.split('_').at(-1)), ['SHEET.jpg', 'front.jpg', 'side.jpg', 'back.jpg']);

  // The same words again bring the rest, and no second Nela.
  const { length } = await people();
  await makeSheet();
  assert.match(await answer(page, true), /lacks: face-closeup/);
  await app.tells('The sheet of “Nela” is whole');
  await gone('#csg-go');
  const now = await people();
  assert.deepEqual([now.length, now.at(-1)!.references.length, providers.orders.length], [length, 5, 4]);
});

test('a sheet whose words name somebody of the cast becomes theirs, once that is agreed to', async (t) => {
  const { app, click, gone, makeSheet, page, people, press, providers } = await openLibrary(t);
  const before = await people();
  await makeSheet('Jonas, 40, in a grey coat');
  assert.match(await answer(page, false), /for “Jonas”/);
  assert.equal(providers.orders.length, 0);
  await press('csgRun');
  await click('.modal.small .accent');
  await app.tells('The sheet of “Jonas” is whole');
  await gone('#csg-go');
  const now = await people();
  assert.deepEqual(now.map(({ name }) => name), before.map(({ name }) => name));
  assert.equal(now[1]!.references.length, before[1]!.references.length + 5);
});

test('a finished sheet leaves other dialogs alone, and waits where the film can’t be saved', async (t) => {
  const { app, click, folder, gone, makeSheet, page, people, press, providers } = await openLibrary(t);
  const before = (await people()).length;
  const lock = join(folder, LOCK_FILE);
  const own = await readFile(lock);
  const isElsewhere = gate();
  providers.next('download', {}, {}, {}, { until: isElsewhere.opened });
  await makeSheet();
  await press('closeDialog');
  await click('[data-click=editChar]');
  await page.waitForSelector('#ce-name');
  await providers.once('download', 4);
  await writeFile(lock, JSON.stringify({ pid: 1, ts: new Date().toISOString(), host: 'another machine' }));
  isElsewhere.open();
  await app.tells('The finished sheet waits');
  await writeFile(lock, own);
  assert.ok(await page.$('#ce-name'));
  assert.equal((await people()).length, before);

  // Also for whoever comes back later.
  await app.go('projects');
  await click('.film [data-click=openProject]');
  await page.waitForSelector('.card');
  await press('openCharactersLibrary');
  await click('[data-click=takeSheet]');
  await gone('.kept-sheet');
  assert.equal((await people()).at(-1)!.references.length, 5);
});

test('people of another film come with their pictures, and with nothing from outside its folder', async (t) => {
  const { app, click, folder, gone, page, people } = await openLibrary(t);
  const other = join(app.documents, 'other');
  await mkdir(other);
  await cp('app/sample-project/storyboard/S01.webp', join(other, 'tom.webp'));
  await writeFile(join(app.documents, 'secret.jpg'), 'secret');
  const characters = [
    { id: 'm', name: (await people())[0]!.name }, { id: 't', name: 'Tom', references: ['tom.webp', '../secret.jpg', join(app.documents, 'secret.jpg')] },
  ];
  await writeFile(join(other, PROJECT_FILE), JSON.stringify({ name: 'Other', acts: [], characters }));
  app.dialogs.answers.push(other);
  await click('[data-click=importCharsFromProject]');
  await page.waitForSelector('.found-people');
  assert.deepEqual(await page.$$eval('.found-people input', (boxes) => boxes.map((box) => box.checked)), [false, true]);
  await click('[data-click=runImportChars]');
  await gone('.found-people');
  await app.tells(/1 character\(s\) imported · 1 image\(s\) copied · 2 Referenz\(en\) fehlten/);
  const tom = (await people()).at(-1)!;
  assert.deepEqual([tom.name, tom.references.length], ['Tom', 1]);
  assert.deepEqual(await readFile(join(folder, tom.references[0]!)), await readFile(join(other, 'tom.webp')));
});
