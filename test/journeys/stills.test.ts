import assert from 'node:assert/strict';
import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { answer } from '../support/answer.ts';
import { gate } from '../support/gate.ts';
import { boardHands } from '../support/hands.ts';
import { languageModels } from '../support/languageModels.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';

/** A film whose first shot has a still, a clip and a person with a photo, and a service that makes pictures. */
async function desk(t: TestContext) {
  const [providers, models] = [await startProviders(t), await languageModels(t)];
  const board = await openBoard(
    t,
    async ([first, second], folder) => {
      await cp('app/sample-project/storyboard/S02.webp', join(folder, 'still.webp'));
      await cp('app/sample-project/storyboard/S03.webp', join(folder, 'other.webp'));
      Object.assign(first!, { src: 'still.webp', video: 'ai-video/old.mp4', references: [], characters: [], blocking: 'A ladder leans on the left.' });
      Object.assign(second!, { src: 'other.webp' });
    },
    { services: { ...providers.services, ...models.services }, pace: 0.01 },
  );
  const { app, folder } = board;
  const { page } = app;
  await app.api('saveProviderKey', 'atlas', 'a-good-key-0000');
  return {
    ...board, ...models, providers, page, says: app.tells,
    click: (selector: string) => page.locator(selector).click(),
    field: (selector: string) => page.$eval(selector, (field) => (field as HTMLInputElement).value),
    firstShot: async () => (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!,
    openFromMenu: async (entry: string) => {
      await page.$eval('.card', (card) => card.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, clientX: 90, clientY: 90 })));
      await page.locator(`#pq-ctx [data-click=${entry}]`).click();
    },
  };
}

test('a still is made from the words and references of its dialog, and takes the place of the old one and its clip', async (t) => {
  const { click, field, firstShot, openFromMenu, page, providers, says } = await desk(t);
  await openFromMenu('openSingleImageGen');
  await page.locator('#ig-prompt').fill('A lamp swings in the wind.');
  await page.locator('#ig-staging').fill('');

  await click('[data-click=openBoardPictures]');
  await click('[data-click=attachBoardPicture][data-a1="s:other.webp"]');
  await click('.ref-note.missing');
  await click('[data-click=readSketchAs]');
  await click('[data-click=saveRefNote]');
  assert.equal(await field('#ig-prompt'), 'A lamp swings in the wind.');

  // A model that looks at no references is paid only by a second yes.
  assert.match(await page.$eval('#ig-ref-status', ({ textContent }) => textContent), /will be DISCARDED/);
  await click('[data-click=generateStill]');
  assert.match(await answer(page, false), /it cannot use your 1 reference image/);
  assert.equal(providers.orders.length, 0);
  await click('[data-click=useRefTwin]');

  providers.next('order', { status: 403, body: { msg: 'Exhausted balance' } });
  await click('[data-click=generateStill]');
  await says('Out of credits');
  await click('[data-click=generateStill]:enabled');
  await says('✓ IMAGE GENERATED');
  await says('Old video removed');

  const shot = await firstShot();
  assert.match(shot.src, /^ai-generated\//);
  assert.deepEqual([shot.desc, shot.video, shot.references], ['A lamp swings in the wind.', '', ['other.webp']]);
  assert.deepEqual(shot.videoVersions.map(({ path }) => path), ['ai-video/old.mp4']);
  const { input } = providers.orders.at(-1)!;
  assert.doesNotMatch(String(input.prompt), /ladder/);
  assert.match(String(input.prompt), /A lamp swings in the wind.*rough sketch shows the intended composition/s);
  await page.waitForFunction((src) => document.querySelector<HTMLImageElement>('.card img')!.dataset.master!.includes(src), {}, shot.src);
});

test('a last frame begins without the staging of the still, and leaves that alone', async (t) => {
  const { app, click, field, firstShot, openFromMenu, page, providers, says, writeOutside } = await desk(t);
  // A still that is only a sketch shows where everybody stands, unless its user says no.
  await writeOutside(([shot]) => void Object.assign(shot!, { references: ['still.webp'], compositionLock: true }));
  await boardHands(app.page, ({ showResults }) => showResults());
  await openFromMenu('openSingleImageGen][data-a1="s:srcLast"');
  await page.locator('#ig-comp-lock').click();
  await page.waitForSelector('#ig-staging');
  assert.equal(await field('#ig-staging'), '');
  await page.locator('#ig-staging').fill('The lamp lies on the floor.');
  await click('[data-click=generateStill]');
  await says('✓ LAST FRAME GENERATED');
  assert.match(String(providers.orders[0]!.input.prompt), /^(?!.*(?:ladder|LAYOUT)).*STAGING.*lies on the floor/s);
  assert.equal((await firstShot()).blocking, 'A ladder leans on the left.');
});

test('what others write while the dialog for a still is open shows there, but for the fields that its user has changed', async (t) => {
  const { app, click, field, firstShot, folder, openFromMenu, page, press, providers, says, writeOutside } = await desk(t);
  await openFromMenu('openSingleImageGen');
  await page.waitForSelector('#ig-prompt');
  await writeOutside(([shot], film) => {
    Object.assign(shot!, { desc: 'A door slams.', cine: 'Grainy night' });
    film.ai.image = { characterContext: 'THE CAR: a red van', lookStyle: 'anime' };
  });
  await click('.still-words summary');
  await page.locator('#ig-style').fill('Winter light');
  // Nothing is bought that could not be read there.
  await click('[data-click=generateStill]');
  await says('nothing was ordered');
  assert.deepEqual(await Promise.all(['#ig-prompt', '#ig-cine', '#ig-char', '#ig-look', '#ig-style'].map(field)), [
    'A door slams.', 'Grainy night', 'THE CAR: a red van', 'anime', 'Winter light',
  ]);
  assert.equal(providers.orders.length, 0);
  await click('[data-click=generateStill]:enabled');
  await says('✓ IMAGE GENERATED');
  assert.match(String(providers.orders[0]!.input.prompt), /A door slams.*a red van.*Winter light.*Hand-drawn 2D anime.*Grainy night/s);
  assert.deepEqual([(await firstShot()).desc, (await readFilm(folder)).ai.image], [
    'A door slams.', { characterContext: 'THE CAR: a red van', lookStyle: 'anime', stylePrefix: 'Winter light' },
  ]);

  await press('openBatchImageGen');
  await page.waitForSelector('#bg-style');
  await writeOutside((_shots, film) => void (film.ai.image!.characterContext = 'THE CAR: a blue van'));
  await boardHands(app.page, ({ showResults }) => showResults());
  assert.equal(await field('#bg-char'), 'THE CAR: a blue van');
  await page.locator('#bg-style').fill('');
  await click('[data-click=startBatchGen]');
  await until('a still of many', () => providers.orders.length > 1);
  assert.match(String(providers.orders[1]!.input.prompt), /a blue van.*Hand-drawn 2D anime/s);
  assert.deepEqual((await readFilm(folder)).ai.image, { characterContext: 'THE CAR: a blue van', lookStyle: 'anime' });
});

test('a still is ordered by keys alone, which then are back on its card', async (t) => {
  const { page, providers, says } = await desk(t);
  const { keyboard } = page;
  await page.focus('.card-pick');
  await page.focus('.card [data-click=openSingleImageGen]');
  await keyboard.press('Enter');
  await page.waitForSelector('#ig-prompt:focus');
  while (!(await page.$('[data-click=generateStill]:focus'))) await keyboard.press('Tab');
  await keyboard.press('Enter');
  await says('✓ IMAGE GENERATED');
  assert.equal(providers.orders.length, 1);
  await page.waitForSelector('.card [data-click=openSingleImageGen]:focus');
});

test('a still can be stopped while it is made, also when its dialog was closed', async (t) => {
  const { app, click, firstShot, openFromMenu, page, providers, says } = await desk(t);
  providers.next('poll', { until: gate().opened }, { until: gate().opened });
  await openFromMenu('openSingleImageGen');
  await click('[data-click=generateStill]');
  await providers.once('poll');
  await click('[data-click=stopMaking]');
  await says('Generation cancelled');

  // Stopped while the film is still being saved, it is never ordered.
  await page.$eval('.modal textarea', (field) => ((field).value += ' again'));
  await page.evaluate(async () => {
    document.querySelector<HTMLElement>('[data-click=generateStill]')!.click();
    while (!document.querySelector('[data-click=stopMaking]')) await new Promise((resolve) => setTimeout(resolve));
    document.querySelector<HTMLElement>('[data-click=stopMaking]')!.click();
  });
  await page.waitForSelector('[data-click=generateStill]:enabled');
  assert.equal(providers.orders.length, 1);

  await click('[data-click=generateStill]:enabled');
  await providers.once('poll', 2);
  await page.keyboard.press('Escape');
  await page.waitForSelector('.card .generating');
  // The board that has ordered it is gone.
  await app.go('projects');
  await app.go('storyboard');
  await page.waitForSelector('.card .generating');
  await openFromMenu('openSingleImageGen');
  assert.match(await answer(page, true), /is being generated/);
  await page.waitForFunction(() => !document.querySelector('.generating'));
  assert.equal((await firstShot()).src, 'still.webp');
});

test('a rebuilt still is only a proposal, and whatever was shown before can be had again', async (t) => {
  const { click, firstShot, openFromMenu, page, providers, says } = await desk(t);
  await openFromMenu('openEditImageGen');
  await page.locator('#ie-instruction').fill('Make the lamp red');
  await click('[data-click=rebuildStill]');
  await page.waitForSelector('.variant');
  assert.match(String(providers.orders[0]!.input.prompt), /ONLY the following change.*Make the lamp red/s);
  assert.equal((await firstShot()).src, 'still.webp');
  await page.keyboard.press('Escape');
  await says('It is in the Image versions of');
  const unused = (await firstShot()).versions.at(-1)!.path;
  await openFromMenu('openEditImageGen');
  await page.locator('#ie-instruction').fill('Make the lamp green');
  await click('[data-click=rebuildStill]');
  await page.waitForSelector('.variant');
  await click('.modal-foot [data-a2="s:first"]');
  await says('✓ FIRST frame set');
  await says('kept in “Video versions…”');
  const rebuilt = await firstShot();
  assert.deepEqual([rebuilt.srcLast, rebuilt.video], ['still.webp', '']);

  await openFromMenu('flipShotImage');
  await says('✓ Image mirrored');
  const mirrored = await firstShot();
  await openFromMenu('openVersions');
  const marked = await page.$$eval('.version', (cards) => cards.map((card) => card.querySelector('b')?.textContent ?? ''));
  assert.deepEqual(marked, ['● CURRENT', '', '◧ LAST', '']);
  await click(`.version [data-a1="s:${rebuilt.src}"][data-a2="s:replace"]`);
  await says('das gesetzte Endbild (First+Last) wurde dabei entfernt');
  const now = await firstShot();
  assert.deepEqual([now.src, now.srcLast], [rebuilt.src, '']);
  // Each of these is a step of its own, and leaves the history of the shot alone.
  for (const shown of [mirrored, rebuilt]) {
    await page.keyboard.press('Escape');
    await boardHands(page, ({ doUndo }) => doUndo());
    await until(`${shown.src} is back`, async () => (await firstShot()).src === shown.src);
    assert.equal((await firstShot()).versions.length, 4);
  }
  assert.deepEqual(new Set(now.versions.map(({ path }) => path)), new Set(['still.webp', unused, rebuilt.src, mirrored.src]));
});

test('a rebuilt still waits until its user has done what they began meanwhile', async (t) => {
  const { click, firstShot, openFromMenu, page, providers, says } = await desk(t);
  const begun = gate();
  providers.next('poll', { until: begun.opened });
  await openFromMenu('openEditImageGen');
  await page.locator('#ie-instruction').fill('Make the coat white');
  await click('[data-click=rebuildStill]');
  await page.keyboard.press('Escape');
  await openFromMenu('editShot');
  await page.locator('#sf-title').fill('Half a ti');
  begun.open();
  await says('is shown once you are done');
  await page.type('#sf-title', 'tle');
  assert.equal(await page.$('.variant'), null);
  await click('[data-click=confirmEditShot]');
  await page.waitForSelector('.variant');
  // Whoever leaves now finds it in the shot's history.
  assert.equal((await firstShot()).versions.length, 2);
  await click('[data-click=discardRebuilt]');
  await until('it is gone', async () => (await firstShot()).versions.length === 1);
});

test('further angles of a moment are planned, made and set behind its shot', async (t) => {
  const { app, click, folder, openFromMenu, page, reply, says } = await desk(t);
  await openFromMenu('openCoverageAngles');
  assert.match(await answer(page, false), /No Anthropic API key/, 'nothing is filled in for nothing');
  await app.api('saveApiKey', 'sk-ant-0123456789');
  await openFromMenu('openCoverageAngles');
  reply(/angle/i, { text: JSON.stringify({ angles: [{ angle: 'REVERSE', desc: 'From behind' }, { angle: 'CU', desc: 'The hand' }] }) });
  await click('[data-click=generateAngles]:enabled');
  await says('✓ 2 angle(s) added');
  assert.equal(await page.$('.modal'), null);
  const { shots } = (await readFilm(folder)).acts[0]!.layers[0]!;
  assert.deepEqual(shots.slice(0, 3).map(({ angle }) => angle), ['MASTER', 'REVERSE', 'CU']);
});

test('what happens in a shot is read off its picture, beside what was typed meanwhile', async (t) => {
  const { app, click, field, openFromMenu, page, reply, says } = await desk(t);
  await app.api('saveApiKey', 'sk-ant-0123456789');
  const typed = gate();
  reply(/./, { text: 'A girl reaches for a lantern.', until: typed.opened });
  await openFromMenu('openSingleImageGen');
  await page.locator('#ig-prompt').fill('Nela');
  await click('[data-click=craftPrompt]');
  await page.waitForSelector('[data-click=craftPrompt]:disabled');
  await page.locator('#ig-prompt').fill('Nela waits.');
  typed.open();
  await says('Prompt aus dem Bild geschrieben');
  assert.equal(await field('#ig-prompt'), 'Nela waits.\n\nA girl reaches for a lantern.');
});
