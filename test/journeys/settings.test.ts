import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import { test } from 'node:test';
import { startProviders, WRONG_KEY } from '../support/providers.ts';
import { startApp } from '../support/startApp.ts';

/** What pages remember of a film, and of whoever was here. */
const FILMS = 'zemro-unsaved f1 /films/lamp';
const OWNERS = 'zemro-desk-script 1';

test('from the first key to a full reset', async (t) => {
  const providers = await startProviders(t);
  const app = await startApp({ user: true, services: providers.services, isFirstVisit: true });
  t.after(() => app.dispose());
  await app.go('settings');

  const click = (control: string) => app.page.locator(control).click();
  const fill = (control: string, text: string) => app.page.locator(control).fill(text);
  const says = (control: string, words: string) =>
    app.page.waitForFunction((name, text) => document.querySelector(name)?.textContent?.includes(text), {}, control, words);
  const shown = (selector: string) =>
    app.page.$$eval(selector, (elements) => elements.filter((element) => element.checkVisibility()).map(({ textContent }) => textContent?.trim()));

  // Whoever has no key is led to the one that makes pictures.
  await says('#core-keys', '0/2');
  assert.deepEqual(await shown('#first-key h3'), ['Your first picture needs one key: Atlas Cloud']);
  assert.equal(await app.page.$eval('#api-keys .panel input', ({ id }) => id), 'atlas-key');
  await fill('#atlas-key', WRONG_KEY);
  await click('[data-click=testKey][data-a0="s:atlas"]');
  await says('#atlas-status', 'Save this key first');
  await click('[data-click=saveKey][data-a0="s:atlas"]');
  await says('#atlas-status', '✓ Saved');
  await click('[data-click=testKey][data-a0="s:atlas"]');
  await says('#atlas-status', 'Test failed: ');
  await fill('#atlas-key', ' a-good-key\n');
  await app.page.keyboard.press('Enter');
  await says('#core-keys', '1/2');
  await click('[data-click=testKey][data-a0="s:atlas"]');
  await says('#atlas-status', '✓ Connected');
  assert.deepEqual(await shown('#first-key'), []);
  assert.equal(await app.page.$eval('#atlas-key', (field) => (field as HTMLInputElement).value), '');

  // A key of another service brings its models, and defaults stay as they were chosen.
  await fill('#kie-key', 'another-key');
  await app.page.keyboard.press('Enter');
  await says('#def-img-model', 'Nano Banana Pro');
  await click('[data-a0="s:defaults"]');
  await app.page.select('#def-img-size', '2048*2048');
  await click('#qb-on');
  // What reads scripts is what stands here, and each other can be chosen.
  assert.equal(await app.page.$eval('#def-model', (field) => (field as HTMLSelectElement).value), (await app.api('getSettings')).scriptModel);
  await app.page.select('#def-model', 'claude-sonnet-4-6');
  await click('[data-click=saveDefaults]');
  await app.tells('✓ DEFAULTS SAVED');
  const { defaultImageSize, imageQualityBoostOn, scriptModel } = await app.api('getSettings');
  assert.deepEqual([defaultImageSize, imageQualityBoostOn, scriptModel], ['2048*2048', false, 'claude-sonnet-4-6']);
  // Only what was chosen is stored, so that the model of pictures still follows the keys.
  await app.api('saveProviderKey', 'kie', '');
  assert.equal((await app.api('getSettings')).defaultImageModel, 'seedream-v5-lite');

  await fill('#search', 'flux');
  assert.deepEqual(await shown('.panel h3 > span:first-of-type'), ['Atlas Cloud (Image Generation)', 'fal.ai (Image Generation)', 'Freepik (Image Generation)']);
  await fill('#search', 'no such thing');
  assert.deepEqual(await shown('#no-match'), ['No settings match your search.']);
  await app.page.keyboard.press('Escape');
  assert.deepEqual(await shown('.section h2'), ['Default Settings']);

  // A built-in style becomes the user's own, and goes again.
  await click('[data-a0="s:prompts"]');
  await click('[data-a0="s:classic-drama"]');
  await click('[data-click=duplicatePreset]');
  await fill('.modal [name=name]', 'Quiet Rooms');
  await click('[data-click=savePreset]');
  await says('#preset-count', '13');
  await says('#def-preset', 'Quiet Rooms (custom)');
  await click('[data-a0="s:quiet-rooms"]');
  await click('[data-click=deletePreset]');
  await click('[data-click=answerQuestion]');
  await says('#preset-count', '12');

  await click('[data-a0="s:shottypes"]');
  await fill('#type-code', 'b.c u!');
  await fill('#type-label', ' Big Close-Up ');
  await app.page.keyboard.press('Enter');
  await says('#own-types', 'Big Close-Up');
  assert.deepEqual(await app.api('getCustomShotTypes'), [{ code: 'BCU', label: 'Big Close-Up' }]);

  // Everything goes only when the word is typed.
  await click('[data-a0="s:maintenance"]');
  await click('[data-a0="s:fullReset"]');
  await fill('#reset-word', 'rese');
  await app.page.keyboard.press('Enter');
  assert.equal(await app.page.$eval('#reset-now', (button) => (button as HTMLButtonElement).disabled), true);
  assert.equal(await app.api('isFirstRun'), false);
  await app.page.evaluate(
    (films, owners) => {
      for (const name of [films, owners]) localStorage.setItem(name, '1');
      return new Promise((resolve) => {
        const request = indexedDB.open('zemro-kept', 1);
        request.onupgradeneeded = () => void request.result.createObjectStore('records').put({}, owners);
        request.onsuccess = resolve;
      });
    },
    FILMS,
    OWNERS,
  );
  await fill('#reset-word', ' reset ');
  await app.page.keyboard.press('Enter');
  await app.startsAnew();
  assert.equal(await app.api('isFirstRun'), true);
  assert.deepEqual(readdirSync(app.userData).filter((name) => name.endsWith('-key.bin')), []);
  const kept = await app.page.evaluate(
    () =>
      new Promise<string[]>((resolve) => {
        const request = indexedDB.open('zemro-kept', 1);
        request.onsuccess = () => {
          const keys = request.result.transaction('records').objectStore('records').getAllKeys();
          keys.onsuccess = () => resolve([...Object.keys(localStorage), ...(keys.result as string[])]);
        };
      }),
  );
  assert.deepEqual([FILMS, OWNERS].map((name) => kept.includes(name)), [true, false], 'the next owner finds what waits for films, and no more');
});
