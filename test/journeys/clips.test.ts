import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { boardHands } from '../support/hands.ts';
import { languageModels } from '../support/languageModels.ts';
import { picture, sound } from '../support/media.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';

test('a shot gets its clip, and then all that are marked get theirs', async (t) => {
  const providers = await startProviders(t);
  const models = await languageModels(t);
  const { app, folder, shown, writeOutside } = await openBoard(t, async (shots, folder) => {
    for (const [index, shot] of shots.slice(0, 3).entries()) {
      shot.src = `${index}.jpg`;
      await writeFile(join(folder, shot.src), await picture(index));
    }
    // Read aloud in two seconds, however long it takes to read.
    await writeFile(join(folder, 'line.mp3'), await sound());
    const line = { vo: 'Nobody has lit the lamp up there since the storm took the bridge away', voAudio: 'line.mp3' };
    Object.assign(shots[0]!, { ...line, srcLast: '1.jpg', desc: 'Rain on the platform', duration: 3 });
  }, { services: { ...providers.services, ...models.services }, pace: 0.01 });
  const { page } = app;
  const click = (selector: string): Promise<void> => page.locator(selector).click();
  const says = (selector: string, words: string): Promise<unknown> =>
    page.waitForFunction((selector, words) => document.querySelector(selector)?.textContent.includes(words), {}, selector, words);
  const value = (selector: string): Promise<string> => page.$eval(selector, (field) => (field as HTMLInputElement).value);
  const card = (index: number): string => `[data-sid=shot0000${index}]`;
  await app.api('saveProviderKey', 'atlas', 'a-key');
  await app.api('saveApiKey', 'sk-ant-0123456789');

  await page.hover(card(0));
  await click(`${card(0)} [data-click=openSingleVideoGen]`);
  await page.waitForSelector('#vg-prompt');
  assert.match(await value('#vg-prompt'), /^Rain on the platform\. Camera move: slow push in/);
  await click('#vg-last');
  await writeOutside(([shot]) => void (shot!.motionPrompt = 'The lamps go out.'));
  await boardHands(page, ({ showResults }) => showResults());
  assert.equal(await value('#vg-prompt'), 'The lamps go out.');
  assert.equal(await page.$eval('#vg-last', (tick) => (tick as HTMLInputElement).checked), false);
  await click('#vg-last');
  await page.select('#vg-mode', 'i2v');
  await says('#vg-settings', "Card is 3s — this model's minimum is 4s");
  await says('#vg-pictures', 'Both frames selected');
  models.reply(/motion/, { text: 'The rain falls harder.' });
  await click('[data-click=writeMotion]');
  await page.waitForFunction(() => (document.querySelector('#vg-prompt') as HTMLInputElement).value === 'The rain falls harder.');

  // A refusal leaves the dialog as it was, for another try.
  providers.next('order', { status: 400, body: { code: 400, msg: 'flagged by moderation' } });
  await click('[data-click=generateClip]');
  await app.tells("Blocked by the model's content filter");
  assert.equal(await value('#vg-prompt'), 'The rain falls harder.');
  await click('[data-click=generateClip]');
  await app.tells('✓ VIDEO GENERATED');
  const [{ input }] = providers.orders as [(typeof providers.orders)[number]];
  assert.match(String(input.prompt), /The rain falls harder/);
  assert.deepEqual([input.duration, Boolean(input.image), Boolean(input.last_image)], [4, true, true]);
  assert.ok(existsSync(join(folder, (await shown(0)).video)));

  // One of the four has no still to begin with, and one fails.
  for (const index of [0, 1, 2, 3]) await click(`${card(index)} .card-pick`);
  await click('[data-click=generateVideoForSelected]');
  await says('#vg-shots', '1 shot(s) skipped');
  await says('#vg-shots', '1 shot already has a clip');
  providers.next('order', {}, { status: 451, body: { code: 451, msg: 'a safety check failed' } });
  await says('.modal-foot', 'GENERATE 3 CLIPS');
  await click('[data-click=startVideoBatch]');
  await page.waitForSelector('.batch-failures');
  assert.match(await page.$eval('.batch-failures', ({ textContent }) => textContent), /Blocked by .*a safety check failed/);
  await click('[data-click=closeDialog]');
  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  await until('the clips are in the film', async () => (await readFilm(folder)).acts[0]!.layers[0]!.shots.filter(({ video }) => video).length === 2);
});
