/*
 * Follows people who are new to the app. The first test starts with a film and an account, and
 * checks that the tour is shown once and that a new version and the release notes stay away after
 * they were dealt with. The second starts with nothing and goes through account, film, act, layer,
 * shot and key up to a generated picture. Each step there needs the one before it.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';
import { standIn } from '../support/standIn.ts';
import { startApp } from '../support/startApp.ts';

test('the board is shown once, and news until they were read', async (t) => {
  const release = { version: '9.0.0', downloadUrl: 'https://zemro.example/get' };
  // Stands in for the update feed and offers 9.0.0, which is newer than the running 1.0.0, so the
  // pill appears.
  const feed = await standIn(t, () => ({ body: release }));
  const folder = await mkdtemp(join(tmpdir(), 'zemro-film-'));
  await writeFile(join(folder, PROJECT_FILE), JSON.stringify(bigFilm({ shots: 1, history: 0 })));
  const app = await startApp({ user: true, project: folder, isFirstVisit: true, build: { updateFeed: feed.address } });
  t.after(async () => {
    await app.dispose();
    await rm(folder, { recursive: true, force: true });
  });
  const { keyboard } = app.page;
  const pill = '.update-pill';

  await app.page.waitForSelector('.tour');
  const titles: (string | null)[] = [];
  // Each press goes one step on, and the press on the last step closes the tour, which ends the
  // loop.
  while (await app.page.$('.tour')) {
    titles.push(await app.page.$eval('.tour h2', (title) => title.textContent));
    await keyboard.press('ArrowRight');
  }
  assert.deepEqual(titles, ['Project Menu', 'Aspect Ratio', 'AI Storyboard', 'AI Image per Shot', 'Command Palette']);

  await app.page.locator(`${pill} .accent`).click();
  await app.page.locator(`${pill} [data-tip=Later]`).click();
  // The click only asks for the page to be opened, so the list may fill a moment later.
  await until('its page is opened', () => app.opened.length > 0);
  assert.deepEqual(app.opened, [release.downloadUrl]);

  // As after an update.
  await app.page.evaluate(() => localStorage.setItem('zemro-last-seen-version', '0.9.9'));
  await app.go('projects');
  await app.page.waitForSelector('.release');
  // “Later” was chosen on the page before, and that has to hold on this one too.
  assert.equal(await app.page.$(pill), null);
  await keyboard.press('Escape');
  // Closing the notes is what marks this version as seen.
  assert.equal(await app.page.evaluate(() => localStorage.getItem('zemro-last-seen-version')), '1.0.0');

  await app.go('storyboard');
  await app.page.waitForSelector('.card');
  // By the page's own clock, whose timers come in turn.
  await app.page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 1000)));
  // Means something only after the wait above, since a tour that was about to start would need a
  // moment to appear.
  assert.equal(await app.page.$('.tour'), null);
});

test('from the first account to the first picture, with the one key it needs', async (t) => {
  // Unlike a board that is handed a key, this app starts without one, so that the way to the key
  // is part of the test.
  const providers = await startProviders(t);
  const app = await startApp({ services: providers.services, pace: 0.01 });
  t.after(() => app.dispose());
  const { page } = app;
  const click = (control: string) => page.locator(control).click();
  const fill = (control: string, text: string) => page.locator(control).fill(text);
  // The function runs in the page and can't see variables of the test, so both strings are passed
  // along as arguments.
  const says = (control: string, words: string) =>
    page.waitForFunction((name, text) => document.querySelector(name)?.textContent?.includes(text), {}, control, words);
  // The button belongs to the card, and the mouse is put there first, as a user would do.
  const askForPicture = async () => {
    await page.locator('.card').hover();
    await click('.card [data-click=openSingleImageGen]');
  };

  // By mouse: a window that has just come up may not have the keys yet.
  await page.mouse.click(300, 300);
  await fill('#account-name', 'Mira');
  await fill('#account-password', 'long enough');
  await fill('#account-repeat', 'long enough');
  await click('#account-accept');
  await page.keyboard.press('Enter');

  // On both pages the controls move once it is known that there is no film.
  await says('#projname', 'NO FILM');
  // Controls can also move when the fonts arrive. The result is mapped to undefined, since the
  // page's set of fonts is of no use out here.
  await page.evaluate(() => document.fonts.ready.then(() => undefined));
  await click('#toworkspace');
  await page.locator('.sample').wait();
  await click('[data-click=openNewProjectModal]');
  await fill('#project-name', 'Night Train');
  await page.keyboard.press('Enter');
  await click('[data-click=openProject]');

  await click('.empty-state [data-click=addAct]');
  await click('.acts [data-click=addLayer]');
  await click('.add-card');
  await fill('#sf-desc', 'A lamp swings in the wind.');
  await click('.modal-foot .accent');

  // Whoever asks for a picture without a key is brought to the place for it, and back.
  await askForPicture();
  // Says yes to the question that comes up in place of the picture's dialog, and so leads to the
  // settings.
  await click('[data-click=answerQuestion]');
  await page.waitForSelector('#first-key:not([hidden])');
  await says('#first-key', 'Your first picture needs one key');
  await fill('#atlas-key', 'a-good-key');
  await page.keyboard.press('Enter');
  await says('#atlas-status', '✓ Saved');
  // Saving the key does not prove that it works. This asks the provider.
  await click('[data-click=testKey][data-a0="s:atlas"]');
  await says('#atlas-status', '✓ Connected');
  await click('[data-click=goBack]');

  // Going back doesn't resume the earlier request, so the picture is asked for again, now with a
  // key.
  await askForPicture();
  await click('[data-click=generateStill]');
  await app.tells('✓ IMAGE GENERATED');
  const folder = join(app.documents, 'ZEMRO', 'Night Train');
  // The message can come before the film is saved. Both are needed: a path in the shot and the
  // file it points to.
  await until('the picture is part of the film', async () => {
    const { src } = (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!;
    return Boolean(src) && existsSync(join(folder, src));
  });
  // The words typed for the shot must be what the provider was asked to draw.
  assert.match(String(providers.orders[0]!.input.prompt), /A lamp swings in the wind/);
});
