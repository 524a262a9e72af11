import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { picture, sound } from '../support/media.ts';
import { openBoard, until } from '../support/openBoard.ts';

test('the board plays as a film, with its sounds, and can be searched through', async (t) => {
  const { app, notices } = await openBoard(t, async (shots, folder) => {
    await writeFile(join(folder, 'still.jpg'), await picture(1));
    await writeFile(join(folder, 'tone.mp3'), await sound());
    Object.assign(shots[0]!, { src: 'still.jpg', audio: 'tone.mp3', duration: 2, code: '<b>1</b>' });
    Object.assign(shots[1]!, { duration: 0.5, code: 'TWO' });
    Object.assign(shots[2]!, { duration: 600, code: 'THREE' });
  });
  const { page } = app;
  // Sounds of the animatic stand nowhere in the page.
  await page.evaluate(() => {
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () {
      Object.assign(window, { heard: this });
      return play.call(this);
    };
  });
  const heard = () => page.evaluate(() => {
    const { src, currentTime, paused } = (window as unknown as { heard: HTMLAudioElement }).heard;
    return { name: src.split('/').at(-1), currentTime, paused };
  });
  const state = () => page.evaluate(() => ({
    info: document.getElementById('anim-info')!.textContent,
    active: [...document.querySelectorAll<HTMLElement>('.anim-active')].map((card) => card.querySelector('.badge')!.textContent).join(),
    seconds: Number(document.querySelector<HTMLInputElement>('#anim-progress')!.value),
    preview: document.getElementById('anim-preview')!.checkVisibility(),
  }));

  await page.keyboard.press('Space');
  await page.click('#vw-timeline');
  assert.deepEqual(await state(), { info: '1 / 4 · <b>1</b>', active: '', seconds: 0, preview: false });

  // At three quarters of the first shot.
  const bar = (await (await page.$('#anim-progress'))!.boundingBox())!;
  await page.mouse.click(bar.x + bar.width * 0.75, bar.y + bar.height / 2);
  assert.equal(Math.round((await state()).seconds * 10), 15);
  await page.keyboard.press('Space');
  await until('the sound plays along', async () => (await heard()).currentTime > 1.5);
  assert.equal((await heard()).name, 'tone.mp3');
  await until('the next shots follow', async () => (await state()).info === '3 / 4 · THREE');
  const playing = await state();
  assert.deepEqual([playing.active, playing.preview], ['THREE', true]);
  assert.equal((await heard()).name, '', 'a sound ends with its shot');

  await page.keyboard.press('Space');
  const paused = await state();
  assert.deepEqual([paused.active, paused.preview], ['THREE', false]);
  await page.click('.card:has(.badge)');
  assert.equal((await state()).info, '1 / 4 · <b>1</b>', 'a click on a card goes there');

  await page.keyboard.press('Space');
  await page.click('#vw-grid');
  await until('nothing plays where there is no bar', async () => !(await state()).preview);
  assert.equal((await heard()).paused, true);
  assert.equal(await notices(), '');
});
