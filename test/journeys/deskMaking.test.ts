import assert from 'node:assert/strict';
import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { answer } from '../support/answer.ts';
import { gate } from '../support/gate.ts';
import { openBoard, readFilm } from '../support/openBoard.ts';
import { openDesk, standIns } from '../support/openDesk.ts';

test('stills and clips are made for what is selected, and a sheet writes only what was changed in it', async (t) => {
  const { options, providers } = await standIns(t);
  const prepare = async ([first]: { src: string }[], folder: string): Promise<void> => {
    await cp('app/sample-project/storyboard/S02.webp', join(folder, 'still.webp'));
    first!.src = 'still.webp';
  };
  const { app, folder, writeOutside } = await openBoard(t, prepare, options);
  await app.api('saveProviderKey', 'atlas', 'a-good-key-0000');
  const shots = async () => (await readFilm(folder)).acts[0]!.layers[0]!.shots;
  const { page, click, fill, idle, notice, noSheet, reads } = await openDesk(app);

  await click('[data-click=genImage]');
  await click('#sheet summary');
  await fill('#sh-cine', 'Grainy, cold.');
  await writeOutside((main) => {
    Object.assign(main[0]!, { desc: 'Written by others.', cine: 'Warm.', blocking: 'The door is on the left.' });
    main.unshift({ ...main[1]!, id: 'a-new-beginning' });
  });
  // Nothing is bought that could not be read there.
  await click('[data-click=sheetGenerate]');
  await notice('Nothing was ordered.');
  assert.equal(providers.orders.length, 0);
  const typed = (id: string) => page.$eval(id, (field) => (field as HTMLTextAreaElement).value);
  assert.deepEqual([await typed('#sh-desc'), await typed('#sh-cine')], ['Written by others.', 'Grainy, cold.']);
  await fill('#sh-cine', 'Grainy, warm.');
  await page.$eval('#sh-blocking', (field) => (field as HTMLTextAreaElement).select());
  await page.keyboard.press('Backspace');
  await click('#toworkspace');
  assert.match(await answer(page, false), /^Leave without saving/);
  await click('[data-click=saveImageSheet]');
  await notice('Saved.');
  const [, first] = await shots();
  assert.deepEqual([first!.desc, first!.cine, first!.blocking], ['Written by others.', 'Grainy, warm.', undefined]);
  await reads('#jogC', 'WRITTEN BY OTHERS');

  // Whoever looks elsewhere meanwhile still finds the reason.
  providers.next('order', { status: 400, body: { message: 'Not to my liking.' } });
  await click('[data-click=genImage]');
  await fill('#sh-desc', 'Jonas turns round.');
  await reads('#sh-told', 'Jonas');
  await click('[data-click=sheetGenerate]');
  await notice('⚠ Atlas Submit failed');
  await idle();

  // Its picture lies over the sheet, which keeps what was typed.
  await click('.detent:nth-child(1)');
  await click('[data-click=openShotSheet]');
  await fill('#sh-desc', 'Typed since.');
  await click('[data-click=sheetBig]');
  await page.waitForSelector('#bigvid img');
  await page.keyboard.press('Escape');
  assert.equal(await typed('#sh-desc'), 'Typed since.');
  await page.keyboard.press('Escape');

  await click('#sbbtn');
  await click('[data-click=sbSelectAll]');
  await click('[data-click=sbGenVideos]');
  const { length } = await shots();
  await reads('#sheet', `${length - 1} selected shots have no image`);
  await fill('#sh-motion', 'Snow drifts.');
  await click('#toworkspace');
  assert.match(await answer(page, false), /^Leave without saving/);
  await click('[data-click=sheetBatchVideos]');
  await notice('1 done.');
  await idle();
  // What is made is no longer selected, so that nobody buys it again.
  await reads('#sb-count', `${length - 1} SELECTED`);
  await page.keyboard.down('Control');
  await page.keyboard.press('a');
  await page.keyboard.up('Control');
  assert.deepEqual((await shots()).map(({ motionPrompt, video }) => [motionPrompt, video !== '']).slice(0, 2), [[undefined, false], ['Snow drifts.', true]]);

  const looks = (await shots()).map(({ cine }) => cine);
  const shown = async () => (await shots()).map(({ src, video }) => ({ src, video }));
  const before = await shown();
  const ordered = providers.orders.length;
  await click('[data-click=sbGenImages]');
  await reads('#sheet', 'With an image already: 1');
  await click('[data-click=pickImRatio]');
  await page.locator('#pickbox ::-p-text(9:16)').click();
  // Somebody else is quicker with one of them.
  await writeOutside((main) => (main.at(-1)!.src = 'theirs.jpg'));
  const isSeen = gate();
  providers.next('download', {}, { until: isSeen.opened });
  await click('[data-click=sheetBatchImages]');
  await noSheet();
  // The first is on the wall while the others can still be stopped.
  await page.waitForSelector('[data-sid=a-new-beginning] img');
  isSeen.open();
  assert.match(await notice('1 left out'), new RegExp(`^${length - 1} done\\.\n1 clip\\(s\\) belonged to old pictures`));
  await idle();
  // Nothing was typed there, so each keeps its own film look.
  assert.deepEqual((await shots()).map(({ src, cine }) => [src.split('/')[0], cine]), looks.map((cine, index) => [index === length - 1 ? 'theirs.jpg' : 'ai-generated', cine]));
  assert.deepEqual([...new Set(providers.orders.slice(ordered).map(({ input }) => input.size))], ['1600*2848']);

  // What was made is taken back before what was typed earlier, and what others have made is not.
  const stepBack = async (): Promise<void> => {
    await page.keyboard.down('Control');
    await page.keyboard.press('z');
    await page.keyboard.up('Control');
  };
  await stepBack();
  await notice('↶ Images generated');
  const back = before.map((shot, index) => (index === length - 1 ? { ...shot, src: 'theirs.jpg' } : shot));
  assert.deepEqual(await shown(), back);
  await stepBack();
  await notice('↶ Clips generated');
  assert.deepEqual(await shown(), back.map((shot) => ({ ...shot, video: '' })));
  assert.equal((await shots())[1]!.motionPrompt, 'Snow drifts.');
});

test('a batch names each model that it is going to be paid for with', async (t) => {
  const { options, providers } = await standIns(t);
  const prepare = async ([first]: { references: string[] }[], folder: string): Promise<void> => {
    await cp('app/sample-project/storyboard/S02.webp', join(folder, 'photo.webp'));
    first!.references = ['photo.webp'];
  };
  const { app, writeOutside } = await openBoard(t, prepare, options);
  await app.api('saveProviderKey', 'atlas', 'a-good-key-0000');
  await app.api('setDefault', 'defaultImageModel', 'gpt-image-2');
  const { click, idle, noSheet, notice, page, reads } = await openDesk(app);
  await click('#sbbtn');
  await click('[data-click=sbSelectAll]');
  await click('[data-click=sbGenImages]');
  await reads('#sh-model', 'GPT Image 2 Edit (Reference Mode) · REF + GPT Image 2 (OpenAI)');
  await reads('#sh-told', 'GPT Image 2 Edit (Reference Mode) 1× with references, none of the cast');
  // An agent gives the film another one meanwhile.
  await writeOutside((_shots, film) => void (film.ai.image = { modelAnchor: { key: 'seedream-v5-lite', refKey: 'seedream-v5-edit', family: 'seedream', at: '', by: 'agent' } }));
  await click('[data-click=sheetBatchImages]');
  await notice('done.');
  assert.deepEqual([...new Set(providers.orders.map(({ model }) => model))], ['openai/gpt-image-2/edit', 'openai/gpt-image-2/text-to-image']);
  await idle();

  // Whoever picks one that sees no pictures gets that one alone, once they know.
  const ordered = providers.orders.length;
  await click('[data-click=sbSelectAll]');
  await click('[data-click=sbGenImages]');
  await click('[data-click=pickImModel]');
  await page.locator('#pickbox ::-p-text(Imagen 4 Ultra)').click();
  await reads('#sh-told', 'This model sees no pictures. References that are not sent: 1');
  await click('[data-click=sheetBatchImages]');
  assert.match(await answer(page, false), /it cannot use your 1 reference image/);
  assert.equal(providers.orders.length, ordered);
  await click('[data-click=sheetBatchImages]');
  await answer(page, true);
  await noSheet();
  await idle();
  assert.deepEqual([...new Set(providers.orders.slice(ordered).map(({ model }) => model))], ['google/imagen4-ultra']);
});

test('whoever wants clips with a key for stills alone is shown which one is missing', async (t) => {
  const { options } = await standIns(t);
  const { app } = await openBoard(t, ([first]) => Promise.resolve(void (first!.src = 'still.webp')), options);
  await app.api('saveProviderKey', 'fal', 'a-good-key-0000');
  const { click, notice, reads } = await openDesk(app);
  await click('.detent:nth-child(3)');
  await click('[data-click=genVideo]');
  await notice('Clips need a key of Atlas Cloud or kie.');
  await reads('#sheet', 'NO KEY STORED YET');
});
