import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { Page } from 'puppeteer-core';
import sharp from 'sharp';
import { answer } from '../support/answer.ts';
import { boardHands } from '../support/hands.ts';
import { gate } from '../support/gate.ts';
import { greenScreen, scenes } from '../support/media.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';

test('a clip of three scenes becomes three shots', async (t) => {
  const { app, folder } = await openBoard(t);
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
  await app.tells('✓ 3 SHOTS CREATED');

  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  const made = (await readFilm(folder)).acts[0]!.layers[0]!.shots.slice(before);
  assert.deepEqual(made.map(({ code, duration }) => [code, duration]), [
    ['DAY 1.FINAL CUT 01', 2], ['DAY 1.FINAL CUT 02', 1.25], ['DAY 1.FINAL CUT 03', 2.5],
  ]);
  for (const { src, video } of made) assert.ok(existsSync(join(folder, src)) && existsSync(join(folder, video)), video);

  await boardHands(page, ({ doUndo }) => doUndo());
  assert.equal(await boardHands(page, ({ openProject }) => openProject().acts[0]!.layers[0]!.shots.length), before);
});

const SUBJECT = [200, 100, 60];
const SKY = [60, 100, 200];

const openComposite = (page: Page): Promise<void> =>
  page.locator('[data-sid=shot00000]').click({ button: 'right' }).then(() => page.locator('#pq-ctx [data-click=openVideoComp]').click());

/** What the dialog's frame shows in its corner and in its middle. */
async function colours(page: Page): Promise<number[][]> {
  const picture = Buffer.from((await page.$eval('#vc-frame', (frame) => (frame as HTMLImageElement).src)).split(',')[1] ?? '', 'base64');
  const { width, height } = await sharp(picture).metadata();
  const at = (left: number, top: number) => sharp(picture).extract({ left, top, width: 1, height: 1 }).raw().toBuffer();
  return [[...(await at(5, 5))], [...(await at(width >> 1, height >> 1))]];
}

const isNear = ([one, other]: number[][], expected: number[][]): boolean =>
  [...one!, ...other!].every((part, index) => Math.abs(part - expected.flat()[index]!) < 10);

test('somebody before a green screen stands in another place, and it becomes the clip of the shot', async (t) => {
  const { app, folder, shown } = await openBoard(t, async (shots, folder) => {
    await sharp({ create: { width: 800, height: 800, channels: 3, background: { r: 60, g: 100, b: 200 } } }).toFile(join(folder, 'sky.png'));
    shots[0]!.video = 'ai-video/before.mp4';
  });
  const { page } = app;
  const take = await greenScreen(app.documents, 'Take 1.mp4', '361x641');

  await openComposite(page);
  app.dialogs.answers.push([take]);
  await page.waitForSelector('[data-click=vcPickFg]:focus');
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => {
    const { alt, complete, naturalWidth } = document.querySelector<HTMLImageElement>('#vc-frame')!;
    return alt === 'footage' && complete && naturalWidth > 0;
  });
  const isWhole = await page.$eval('#vc-frame', (frame) => frame.getBoundingClientRect().height <= frame.parentElement!.getBoundingClientRect().height);
  assert.ok(isWhole, 'an upright clip is cut off');
  await page.locator('#vc-eyedropper').click();
  await page.locator('#vc-frame').setEnsureElementIsInTheViewport(false).click({ offset: { x: 8, y: 8 } });
  await app.tells(/picked: #0[0-3]c[0-9a-f]0[0-3] \(green/);

  app.dialogs.answers.push([join(folder, 'sky.png')]);
  await page.locator('[data-click=vcPickBg]').click();
  await until('she stands before the sky', async () => isNear(await colours(page), [SKY, SUBJECT]));
  // A slider at its end takes her away too.
  await page.focus('#vc-similarity');
  await page.keyboard.press('End');
  await until('she is gone', async () => isNear(await colours(page), [SKY, SKY]));
  await page.keyboard.press('Home');
  await page.keyboard.press('PageUp');
  await page.locator('[data-click=vcRender]').click();
  await app.tells('✓ Composite saved');

  const { src, video, videoVersions, compBg } = await shown(0);
  assert.deepEqual([videoVersions.map(({ path }) => path), compBg], [['ai-video/before.mp4', video], 'sky.png']);
  const { width, height } = await sharp(join(folder, src)).metadata();
  assert.deepEqual([width, height], [360, 640]);
});

test('a background is made and kept, and a model merges it with the footage unless that is stopped', async (t) => {
  const providers = await startProviders(t);
  const { app, folder, press, shown } = await openBoard(t, async (shots, folder) => {
    shots[0]!.video = 'take.mp4';
    await greenScreen(folder, 'take.mp4', '640x360');
  }, { services: providers.services, pace: 0.01 });
  const { page } = app;
  await app.api('saveProviderKey', 'atlas', 'a-key');
  await openComposite(page);
  await page.locator('[data-click=vcUseShotAsFg]').click();
  for (const summary of await page.$$('.composite summary')) await summary.click();
  await page.waitForFunction(() => (document.querySelector('#vc-bg-size') as HTMLSelectElement).options.length > 0);
  await page.type('#vc-bg-prompt', 'A harbour at dusk');
  const hasStayed = gate();
  providers.next('poll', { until: hasStayed.opened });
  await page.locator('[data-click=vcBgGenerate]').click();
  await providers.once('poll');
  void press('goProjects');
  assert.match(await answer(page, false), /A background is still being generated/);
  hasStayed.open();
  await page.waitForSelector('#vc-board [aria-pressed=true]');
  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  const film = await readFilm(folder);
  const layer = film.acts[0]!.layers.at(-1)!;
  assert.deepEqual([layer.name, layer.shots[0]!.code, layer.shots[0]!.desc], ['BACKGROUNDS', 'BG 01', 'A harbour at dusk']);
  assert.ok(film.budget.total > 0);

  await page.type('#vc-merge-prompt', 'Put her at the harbour');
  providers.next('upload', { until: gate().opened });
  await page.locator('[data-click=vcMergeRun]').click();
  await providers.once('upload');
  await page.locator('[data-click=stopMaking]').click();
  await app.tells('Generation cancelled.');
  assert.equal(providers.orders.length, 1);
  await page.locator('[data-click=vcMergeRun]').click();
  await app.tells('✓ AI merge saved');
  assert.equal((providers.orders[1]!.input.images as string[]).length, 1);
  assert.ok(existsSync(join(folder, (await shown(0)).video)));

  // Whoever tries another background is told that she is cut out already.
  await app.api('saveProviderKey', 'fal', 'a-key');
  await openComposite(page);
  const cutOut = async (isWanted: boolean): Promise<string> => {
    await page.locator('[data-click=vcUseShotAsFg]').click();
    await page.locator('[data-click=vcAiMatte]').click();
    return answer(page, isWanted);
  };
  assert.match(await cutOut(true), /^Cut the subject out\?/);
  await page.waitForFunction(() => document.querySelector('#vc-fg-name')?.textContent === 'AI-matted clip');
  assert.match(await cutOut(false), /cut out already\. It is at comp\/\S+\.mov: choose it as an external alpha clip/);
  assert.equal(providers.orders.length, 3);
});
