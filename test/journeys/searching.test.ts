import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { KeyInput, Page } from 'puppeteer-core';
import { answer } from '../support/answer.ts';
import { boardHands } from '../support/hands.ts';
import { openBoard, readFilm } from '../support/openBoard.ts';

const withControl = async (page: Page, key: KeyInput): Promise<void> => {
  await page.keyboard.down('Control');
  await page.keyboard.press(key);
  await page.keyboard.up('Control');
};

test('words are found on the whole board, replaced, and put back in one step', async (t) => {
  const { app, folder, press } = await openBoard(t);
  const { page } = app;
  const descriptions = async (): Promise<string[]> => {
    await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
    return (await readFilm(folder)).acts.flatMap(({ layers }) => layers.flatMap(({ shots }) => shots.map(({ desc }) => desc)));
  };
  const before = await descriptions();

  await withControl(page, 'f');
  await page.keyboard.type(' MARA ');
  assert.equal(await page.$eval('#pq-find-count', (count) => count.textContent), '3');
  await Promise.all([page.waitForSelector('.card.find-highlight'), page.click('.find-hit:nth-child(2)')]);

  await page.click('#pq-find-replace-toggle');
  await page.keyboard.type('$& & <Lou>');
  await page.click('#pq-replace-all-btn');
  assert.match(await answer(page, true), /^Replace 3 occurrences of "MARA" with "\$& & <Lou>"\?/);
  await app.tells(/✓ Replaced in 3 shots/);
  assert.deepEqual(await descriptions(), before.map((desc) => desc.replaceAll('Mara', 'Mara & <Lou>')));
  await press('doUndo');
  assert.deepEqual(await descriptions(), before);

  await page.focus('#pq-find-input');
  await page.keyboard.press('Escape');
  await page.hover('.card');
  await page.click('.card [data-click=editShot]');
  await page.locator('#sf-desc').click();
  await withControl(page, 'f');
  await page.keyboard.press('Escape');
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'sf-desc', 'the form stays as it was');
  await withControl(page, 'f');
  await page.keyboard.type('nobody says this');
  assert.equal(await page.$eval('#pq-find-hits', (list) => list.textContent.trim()), 'No matches');
});

test('the palette finds commands, acts, shots and characters, and does what each stands for', async (t) => {
  const { app, folder } = await openBoard(t);
  const { page } = app;
  const choose = async (words: string, ...keys: KeyInput[]): Promise<void> => {
    await withControl(page, 'k');
    await page.keyboard.type(words);
    for (const key of [...keys, 'Enter'] as const) await page.keyboard.press(key);
  };
  const rows = (): Promise<string[]> =>
    page.$$eval('.cmd-item > span:nth-child(2)', (labels) => labels.map((label) => label.textContent));

  await withControl(page, 'k');
  assert.deepEqual((await rows()).slice(11, 13), ['ACT 1', 'Mara']);
  await page.keyboard.type('MARA');
  assert.deepEqual((await rows()).map((label) => label.slice(0, 4)), ['Mara', 'S01 ', 'S04 ']);
  await page.keyboard.press('Escape');

  await choose('view', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp');
  await choose('new act');
  await choose('nobody says this', 'ArrowDown');
  assert.equal(await page.$('#cmd-palette-bg.show'), null);
  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  const { acts, workspace } = await readFilm(folder);
  assert.deepEqual([workspace.view, acts.map(({ title }) => title)], ['center', ['ACT 1', 'NEW ACT']]);

  await choose('script');
  await page.waitForSelector('.modal');
  await page.keyboard.press('Escape');
  await choose('back to');
  await page.waitForFunction(() => location.pathname === '/projects.html');
});
