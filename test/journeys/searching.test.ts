import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { KeyInput } from 'puppeteer-core';
import { boardHands } from '../support/hands.ts';
import { openBoard, readFilm } from '../support/openBoard.ts';

test('words are found on the whole board, replaced, and put back in one step', async (t) => {
  const { app, folder, notices, press } = await openBoard(t);
  const { page } = app;
  const questions: string[] = [];
  page.on('dialog', (dialog) => {
    questions.push(dialog.message());
    void dialog.accept();
  });
  const withControl = async (key: KeyInput): Promise<void> => {
    await page.keyboard.down('Control');
    await page.keyboard.press(key);
    await page.keyboard.up('Control');
  };
  const descriptions = async (): Promise<string[]> => {
    await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
    return (await readFilm(folder)).acts.flatMap(({ layers }) => layers.flatMap(({ shots }) => shots.map(({ desc }) => desc)));
  };
  const before = await descriptions();

  await withControl('f');
  await page.keyboard.type(' MARA ');
  assert.equal(await page.$eval('#pq-find-count', (count) => count.textContent), '3');
  await page.click('.find-hit:nth-child(2)');
  await page.waitForSelector('.card.find-highlight');

  await page.click('#pq-find-replace-toggle');
  await page.keyboard.type('$& & <Lou>');
  await page.click('#pq-replace-all-btn');
  assert.match(questions[0]!, /^Replace 3 occurrences of "MARA" with "\$& & <Lou>"\?/);
  assert.match(await notices(), /✓ Replaced in 3 shots/);
  assert.deepEqual(await descriptions(), before.map((desc) => desc.replaceAll('Mara', 'Mara & <Lou>')));
  await press('doUndo');
  assert.deepEqual(await descriptions(), before);

  await page.focus('#pq-find-input');
  await page.keyboard.press('Escape');
  await withControl('f');
  await page.keyboard.type('nobody says this');
  assert.equal(await page.$eval('#pq-find-hits', (list) => list.textContent.trim()), 'No matches');
});
