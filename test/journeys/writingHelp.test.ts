import assert from 'node:assert/strict';
import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { boardShots } from '../../app/project/boardOrder.ts';
import { answer } from '../support/answer.ts';
import { gate } from '../support/gate.ts';
import { boardHands } from '../support/hands.ts';
import { languageModels } from '../support/languageModels.ts';
import { openBoard, readFilm } from '../support/openBoard.ts';

/** A film of four shots and an insert, three of them with a still, and models to help with it. */
async function desk(t: TestContext) {
  const models = await languageModels(t);
  const board = await openBoard(t, async (shots, folder) => {
    await cp('app/sample-project/storyboard/S02.webp', join(folder, 'still.webp'));
    for (const shot of shots.slice(0, 3)) Object.assign(shot, { src: 'still.webp', title: '' });
  }, { services: models.services, pace: 0.01 });
  const { page } = board.app;
  return {
    ...models, ...board, page,
    click: (selector: string) => page.locator(selector).click(),
    value: (selector: string) => page.$eval(selector, (field) => (field as HTMLInputElement).value),
    says: (selector: string, words: string) =>
      page.waitForFunction((selector, words) => document.querySelector(selector)?.textContent.includes(words), {}, selector, words),
    shots: async () => {
      await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
      return boardShots(await readFilm(board.folder));
    },
  };
}

test('descriptions are written in the editor, and nothing typed meanwhile is lost', async (t) => {
  const { app, asked, click, page, reply, says, value } = await desk(t);
  const edit = () => click('.card [data-click=editShot]');
  await page.hover('.card');
  await edit();
  await page.locator('#sf-desc').fill('A lamp.');
  await click('#sf-refine-btn');
  assert.match(await answer(page, false), /No Anthropic API key/);
  assert.equal(asked.length, 0);

  await app.api('saveApiKey', 'sk-ant-0123456789');
  const typed = gate();
  reply(/Rewrite/, { text: 'The lamp swings.' }, { text: 'The lamp glows.', until: typed.opened });
  await click('#sf-refine-btn');
  await says('#sf-refine-status', 'Refined');
  assert.equal(await value('#sf-desc'), 'The lamp swings.');
  await click('#sf-refine-status button');
  assert.equal(await value('#sf-desc'), 'A lamp.');

  await click('#sf-refine-btn');
  await says('#sf-refine-btn', 'THINKING');
  await page.locator('#sf-desc').fill('My own lamp.');
  typed.open();
  await says('#sf-refine-status', 'typed meanwhile');
  assert.equal(await value('#sf-desc'), 'My own lamp.');
  await click('#sf-refine-status button');
  assert.equal(await value('#sf-desc'), 'The lamp glows.');

  reply(/look at the image/i, { refused: true });
  await click('#sf-describe-btn');
  await says('#sf-refine-status', '✕ The model declined');
  reply(/shot-type code/, { text: 'CU' });
  await click('#sf-cam-suggest');
  await page.waitForFunction(() => document.querySelector<HTMLSelectElement>('#sf-cameratype')!.value === 'CU');
});

test('headings are read off the stills, and go to the shots as they are by then', async (t) => {
  const { app, describe, press, page, reply, shots, shown } = await desk(t);
  await app.api('saveApiKey', 'sk-ant-0123456789');
  const [first] = await shots();
  const changed = gate();
  reply(/storyboard supervisor/, { text: '{"1":"Mara waits","2":"The tunnel"}', until: changed.opened });
  await press('labelShotsFromImages');
  assert.match(await answer(page, true), /3 rendered still\(s\)[^]*2 shot\(s\) without a still are skipped/);
  await app.tells('Reading 3 image(s)');
  await describe(0, 'Changed meanwhile');
  changed.open();
  await app.tells(/✓ 2 heading\(s\) written[^]*1 shot\(s\) came back empty · 2 without a still skipped/);
  assert.deepEqual((await shots()).slice(0, 3).map(({ title = '' }) => title), ['Mara waits', 'The tunnel', '']);
  assert.equal((await shown(0)).desc, 'Changed meanwhile');
  await press('doUndo');
  await app.tells('Undone: Label shots');
  assert.deepEqual([(await shown(0)).title ?? '', (await shown(0)).desc], [first!.title ?? '', 'Changed meanwhile']);
});

test('inserts find a place without a key, and the bible is saved as it was typed', async (t) => {
  const { app, click, folder, page, press, shots } = await desk(t);
  await boardHands(page, ({ edit, openProject }) => edit('Free the insert', () => (openProject().acts[0]!.layers[1]!.shots[0]!.insertAfter = '')));
  await press('autoPlaceInserts');
  assert.match(await answer(page, true), /Auto-place 1 insert/);
  await app.tells('Placed 1 insert(s) (even spread — no AI key/result)');
  const placed = await shots();
  assert.equal(placed[4]!.insertAfter, placed[1]!.id);

  await press('openContextBrain');
  await page.locator('#cb-bible').fill('\n Mara: red coat \n\n');
  await click('[data-click=saveContextBrain]');
  await app.tells('CONTEXT SAVED');
  await shots();
  assert.equal((await readFilm(folder)).ai.image?.characterContext, '\n Mara: red coat \n\n');
});
