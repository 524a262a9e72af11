/*
 * Follows the animatic twice: as a film that plays on the board, and as a video file that is
 * exported. The first test steers the page by keys, clicks and the progress slider, and reads back
 * the card that plays, the preview and the audio element. The second goes through the export
 * dialog, inspects the finished file with ffmpeg, then cancels a longer export to the same path.
 * The steps of a test build on each other, so one can't be moved or left out alone.
 */
import assert from 'node:assert/strict';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { runFfmpegCapture } from '../../app/render/ffmpeg/run.ts';
import { boardHands } from '../support/hands.ts';
import { LONG, picture, sound } from '../support/media.ts';
import { openBoard, until } from '../support/openBoard.ts';

test('the board plays as a film, with its sounds, and can be searched through', async (t) => {
  const { app, notices, writeOutside } = await openBoard(t, async (shots, folder) => {
    await writeFile(join(folder, 'still.jpg'), await picture(1));
    await writeFile(join(folder, 'tone.mp3'), await sound());
    // The markup in the code is there on purpose. Set as HTML, it would leave just 1 in the text
    // of the info line, and the comparison with the full code below would fail.
    Object.assign(shots[0]!, { src: 'still.jpg', audio: 'tone.mp3', duration: LONG, code: '<b>1</b>' });
    Object.assign(shots[1]!, { duration: 2, code: 'TWO' });
    Object.assign(shots[2]!, { duration: 600, code: 'THREE' });
  });
  const { page } = app;
  // Sounds of the animatic stand nowhere in the page.
  await page.evaluate(() => {
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () {
      // Keeps the element that was last told to play, then hands over to the real method, so
      // playback itself is unchanged.
      Object.assign(window, { heard: this });
      return play.call(this);
    };
  });
  const heard = () => page.evaluate(() => {
    // An element that has played to its end also counts as paused, so only paused without ended
    // means that something stopped it early.
    const { src, currentTime, ended, paused } = (window as unknown as { heard: HTMLAudioElement }).heard;
    return { name: src.split('/').at(-1), currentTime, isInterrupted: paused && !ended };
  });
  const goTo = (seconds: number): Promise<void> =>
    page.$eval('#anim-progress', (slider, value) => {
      // Setting the value by script fires no event, so the input event that a hand would cause is
      // sent along. It bubbles, which also reaches a listener higher up in the page.
      (slider as HTMLInputElement).value = String(value);
      slider.dispatchEvent(new Event('input', { bubbles: true }));
    }, seconds);
  const state = () => page.evaluate(() => ({
    info: document.getElementById('anim-info')!.textContent,
    active: [...document.querySelectorAll<HTMLElement>('.anim-active')].map((card) => card.querySelector('.badge')!.textContent).join(),
    seconds: Number(document.querySelector<HTMLInputElement>('#anim-progress')!.value),
    preview: document.getElementById('anim-preview')!.checkVisibility(),
  }));

  await page.keyboard.press('Space');
  await page.click('#vw-timeline');
  // Four shots count here, though the film has a fifth on another layer. Before playing, no card
  // is marked and the slider stands at 0.
  assert.deepEqual(await state(), { info: '1 / 4 · <b>1</b>', active: '', seconds: 0, preview: false });

  // Early in a long shot, which leaves a busy machine the time to load its sound.
  const bar = (await (await page.$('#anim-progress'))!.boundingBox())!;
  // The slider covers the current shot, not the whole film, so a click at a fortieth of its width
  // should land near LONG / 40 seconds.
  await page.mouse.click(bar.x + bar.width / 40, bar.y + bar.height / 2);
  const { seconds } = await state();
  assert.ok(seconds > 1 && seconds < 2, `${seconds} in place of ${LONG / 40}`);
  await page.keyboard.press('Space');
  await until('the sound plays along', async () => {
    const { name, currentTime } = await heard();
    return name === 'tone.mp3' && currentTime > seconds;
  });
  // It is over before its shot. On a busy machine a hand would come too late, so the bar goes back in the same moment.
  const isStillOver = await page.evaluate(async () => {
    const { heard } = window as unknown as { heard: HTMLAudioElement };
    const happens = (what: string): Promise<unknown> => new Promise((resolve) => heard.addEventListener(what, resolve, { once: true }));
    if (!heard.ended) await happens('ended');
    const slider = document.querySelector<HTMLInputElement>('#anim-progress')!;
    const goTo = (seconds: string): void => {
      slider.value = seconds;
      slider.dispatchEvent(new Event('input', { bubbles: true }));
    };
    goTo('5');
    const isOver = heard.paused;
    // The listener is in place before the bar goes back, otherwise the play event could pass
    // unheard.
    const isHeardAgain = happens('play');
    goTo('0.5');
    await isHeardAgain;
    return isOver;
  });
  assert.ok(isStillOver, 'it would begin anew');
  // Half a second before the end of the first shot. The second lasts 2 seconds, and the third is
  // long enough to be still playing when it is looked at.
  await goTo(LONG - 0.5);
  await until('the next shots follow', async () => (await state()).info === '3 / 4 · THREE');
  const playing = await state();
  assert.deepEqual([playing.active, playing.preview], ['THREE', true]);
  assert.equal((await heard()).name, '', 'a sound ends with its shot');

  await page.keyboard.press('Space');
  const paused = await state();
  assert.deepEqual([paused.active, paused.preview], ['THREE', false]);
  // The first card with a badge belongs to the first shot.
  await page.click('.card:has(.badge)');
  assert.equal((await state()).info, '1 / 4 · <b>1</b>', 'a click on a card goes there');

  await page.keyboard.press('Space');
  await until('the shot plays', async () => (await state()).preview);
  await page.click('#vw-grid');
  await until('the board itself shows what plays', async () => !(await state()).preview);
  assert.equal((await heard()).isInterrupted, false);
  // Two shots come before the first one, which plays on.
  await writeOutside((shots) => shots.unshift(...['x', 'y'].map((id) => ({ ...shots[2]!, id, code: id }))));
  await boardHands(page, ({ showResults }) => showResults());
  // The playing shot is now the third of six, so the one after next is number 5. Had the film kept
  // its position by number instead of by shot, it would be elsewhere.
  await goTo(LONG - 0.5);
  await until('the film goes on where it was', async () => (await state()).info === '5 / 6 · THREE');
  assert.equal((await state()).active, 'THREE');
  await page.click('#anim-play-btn');
  assert.equal(await page.$eval('#anim-bar', (bar) => bar.checkVisibility()), false);
  assert.equal(await notices(), '');
});

// The durations add up to 3.5 seconds, which the dialog shows rounded as 4s. The second shot names
// a sound that doesn't exist, to see that the export goes on without it.
test('the animatic becomes a film of the chosen layers, and is cancelled without a trace', async (t) => {
  const { app, folder, press } = await openBoard(t, async (shots, folder) => {
    await writeFile(join(folder, 'still.jpg'), await picture(1));
    await writeFile(join(folder, 'tone.mp3'), await sound());
    Object.assign(shots[0]!, { src: 'still.jpg', audio: 'tone.mp3', duration: 1 });
    Object.assign(shots[1]!, { duration: 0.5, audio: 'gone.mp3' });
    Object.assign(shots[2]!, { duration: 1 });
    Object.assign(shots[3]!, { duration: 1 });
  });
  const { page, dialogs } = app;
  const film = join(folder, 'animatic.mp4');
  const figures = (): Promise<string> => page.$eval('.modal-foot .cut-figures', ({ textContent }) => textContent);
  const open = async (): Promise<void> => {
    await press('openAnimaticExport');
    await page.waitForSelector('#av-go');
    await page.select('#av-res', '1280');
  };

  await open();
  assert.equal(await figures(), '4 shots4s total runtime');
  // With no layer chosen there is nothing to export and the button is off. All layers bring in the
  // fifth shot, and the main one alone leads back to four.
  await page.click('.modal [data-a0="s:none"]');
  assert.ok(await page.$('#av-go:disabled'));
  await page.click('.modal [data-a0="s:all"]');
  assert.match(await figures(), /^5 shots/);
  await page.click('.modal [data-a0="s:main"]');

  await page.click('#av-go');
  await until('the dismissed save dialog was asked', () => dialogs.asked.length === 1);
  // The answer is laid ready only after the first dialog was asked, so that one finds none and
  // counts as dismissed.
  dialogs.answers.push(film);
  await until('it is asked once more', async () => {
    // The page may not know yet that the first one was dismissed.
    await page.evaluate(() => document.getElementById('av-go')?.click());
    return dialogs.asked.length === 2;
  });
  await app.tells(`ANIMATIC SAVED — ${film}`);
  await app.tells(/1 audio file was missing and skipped/);
  assert.equal(await page.$('.modal'), null);
  // Decodes the whole video and throws the pictures away, which makes ffmpeg report the frames it
  // really found. A width of 1280 at 2.39:1 gives 535.6, so 536 lines.
  const { err } = await runFfmpegCapture('ffmpeg', ['-i', film, '-map', '0:v', '-f', 'null', '-']);
  // The board of this film is 2.39:1.
  assert.match(err, /Video: h264.* 1280x536/);
  assert.match(err, /Audio: aac/);
  // The frame count is reported repeatedly, and only the last one is the total. 3.5 seconds at 24
  // frames a second make 84.
  assert.equal(err.match(/frame= *(\d+)/g)?.at(-1)?.replace(/\D/g, ''), '84');

  const before = await readFile(film);
  // At 600 seconds a shot the export can't finish before it is cancelled.
  await boardHands(page, ({ openProject }) => void openProject().acts[0]!.layers[0]!.shots.forEach((shot) => (shot.duration = 600)));
  await open();
  dialogs.answers.push(film);
  await page.click('#av-go');
  // A progress bar without a value shows that the work has begun but has no share done to tell
  // yet.
  await page.waitForSelector('.modal progress:not([value])');
  // Closed, it goes on, and is found again.
  await page.keyboard.press('Escape');
  await press('openAnimaticExport');
  await page.locator('[data-click=cancelAnimatic]').click();
  await app.tells('Export aborted');
  // The same path was chosen again, so a cancelled export must leave the earlier film byte for
  // byte as it was, with no temporary file beside it.
  assert.deepEqual(await readFile(film), before);
  assert.deepEqual((await readdir(folder)).filter((name) => name.includes('.tmp')), []);
});
