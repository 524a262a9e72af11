import assert from 'node:assert/strict';
import { test } from 'node:test';
import { answer } from '../support/answer.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

test('a dialog opened over another gives it back as it was left', async (t) => {
  const { app, folder, press } = await openBoard(t);
  const { page } = app;
  const { keyboard } = page;
  const focused = () => page.evaluate(() => document.activeElement?.id);

  await page.hover('.card');
  await page.click('.card [data-click=editShot]');
  await page.waitForSelector('#sf-code:focus');
  await page.focus('#sf-notes');
  await keyboard.type('Half a thou');

  await keyboard.down('Control');
  await keyboard.press('k');
  await keyboard.up('Control');
  await keyboard.type('edit project');
  await keyboard.press('Enter');
  await page.waitForSelector('#pm-name:focus');
  await keyboard.type('The Upper Line');
  await keyboard.press('Enter');
  await until('the film is renamed', async () => (await readFilm(folder)).name === 'The Upper Line');
  assert.equal(await focused(), 'sf-notes');
  await keyboard.type('ght');

  await press('openBackupsModal');
  await page.locator('[data-click=restoreBackup]').click();
  await answer(page, false);
  await keyboard.press('Escape');
  assert.equal(await focused(), 'sf-notes');

  await page.click('[data-click=deleteShotAndClose]');
  await page.waitForSelector('.modal.small [autofocus]:focus');
  await keyboard.press('Enter');
  await page.waitForSelector('.modal.small', { hidden: true });
  await page.click('[data-click=confirmEditShot]');
  await until('the note is saved', async () => (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!.notes.endsWith('Half a thought'));
  assert.equal(await page.$('.modal'), null);
});
