import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { test } from 'node:test';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { standIn } from '../support/standIn.ts';
import { startApp } from '../support/startApp.ts';

test('the board is shown once, and news until they were read', async (t) => {
  const release = { version: '9.0.0', downloadUrl: 'https://zemro.example/get' };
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
  while (await app.page.$('.tour')) {
    titles.push(await app.page.$eval('.tour h2', (title) => title.textContent));
    await keyboard.press('ArrowRight');
  }
  assert.deepEqual(titles, ['Project Menu', 'Aspect Ratio', 'AI Storyboard', 'AI Image per Shot', 'Command Palette']);

  await app.page.locator(`${pill} .accent`).click();
  await app.page.locator(`${pill} [data-tip=Later]`).click();
  assert.deepEqual(app.opened, [release.downloadUrl]);

  // As after an update.
  await app.page.evaluate(() => localStorage.setItem('zemro-last-seen-version', '0.9.9'));
  await app.go('projects');
  await app.page.waitForSelector('.release');
  assert.equal(await app.page.$(pill), null);
  await keyboard.press('Escape');
  assert.equal(await app.page.evaluate(() => localStorage.getItem('zemro-last-seen-version')), '1.0.0');

  await app.go('storyboard');
  await app.page.waitForSelector('.card');
  await wait(1000);
  assert.equal(await app.page.$('.tour'), null);
});
