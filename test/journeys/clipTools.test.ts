import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { boardHands } from '../support/hands.ts';
import { scenes } from '../support/media.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

test('a clip of three scenes becomes three shots', async (t) => {
  const { app, folder, notices } = await openBoard(t);
  const { page } = app;
  const [layer] = (await readFilm(folder)).acts[0]!.layers;
  const before = layer!.shots.length;
  const edited = await scenes(app.documents, 'Day 1.final cut.mp4', [48, 30, 60]);

  await page.locator(`#layer-${layer!.id} [data-click=openClipSplit]`).click();
  app.dialogs.answers.push([edited]);
  // The keys wait on the button that chooses the clip.
  await page.waitForSelector('[data-click=csPickClip]:focus');
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => document.querySelector('#cs-name')?.textContent === 'Day 1.final cut.mp4');
  await page.locator('[data-click=csDetect]').click();
  await page.waitForFunction(() => /3 shots detected in 0:06 min/.test(document.querySelector('#cs-result')!.textContent));
  await page.locator('[data-click=csSplit]').click();
  await until('the shots are made', async () => (await notices()).includes('✓ 3 SHOTS CREATED'));

  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  const made = (await readFilm(folder)).acts[0]!.layers[0]!.shots.slice(before);
  assert.deepEqual(made.map(({ code, duration }) => [code, duration]), [
    ['DAY 1.FINAL CUT 01', 2], ['DAY 1.FINAL CUT 02', 1.25], ['DAY 1.FINAL CUT 03', 2.5],
  ]);
  for (const { src, video } of made) assert.ok(existsSync(join(folder, src)) && existsSync(join(folder, video)), video);

  await boardHands(page, ({ doUndo }) => doUndo());
  assert.equal(await boardHands(page, ({ openProject }) => openProject().acts[0]!.layers[0]!.shots.length), before);
});
