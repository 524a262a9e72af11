/*
 * Drives the two viewers that open from a board's cards, one for stills and one for clips, in a
 * real page. Each test opens its own board with a callback that puts media into the film's folder
 * and points shots at it. Mouse and keys then lead through the viewer, and the text on the page is
 * compared with what should stand there. The steps build on one another, since place and zoom
 * carry over from one to the next.
 */
import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { clip, LONG, picture, sound } from '../support/media.ts';
import { openBoard, until } from '../support/openBoard.ts';

/**
 * Indexes count from 0 and the names on the page from 1, so card(0) is S01. The pattern holds for
 * single digits.
 */
const card = (index: number): string => `[data-sid=shot0000${index}]`;

test('stills are looked at one by one, as closely as wanted', async (t) => {
  const { app } = await openBoard(t, async (shots, folder) => {
    for (const index of [0, 2]) await writeFile(join(folder, `${index}.jpg`), await picture(index));
    await writeFile(join(folder, 'wind.mp3'), await sound());
    Object.assign(shots[0]!, { src: '0.jpg', audio: 'wind.mp3' });
    // The same picture: the zoom of another shot would stay.
    shots[2]!.src = '0.jpg';
    shots[3]!.src = 'gone.jpg';
  });
  const { page } = app;
  // The texts come in page order: count, name, notice of a missing picture, zoom. The last two are
  // empty for a picture that is there and not zoomed, hence the two bars that end '1 / 5|S01 ·
  // Platform, beat 1||'.
  const seen = (): Promise<string> =>
    page.$$eval('#lb-count, #lb-name, .lb-missing, #lb-zoom', (all) => all.map(({ textContent }) => textContent).join('|'));
  const sees = (what: string): Promise<void> => until(what, async () => (await seen()) === what);

  await page.click(`${card(1)} .card-heading`, { count: 2 });
  await app.tells(/NO IMAGE/);
  await page.click(`${card(0)} .card-heading`, { count: 2 });
  await sees('1 / 5|S01 · Platform, beat 1||');
  assert.equal(await page.$eval('#lb-audio', (player) => (player as HTMLAudioElement).paused && player.checkVisibility()), true);

  await page.mouse.move(300, 200);
  await page.keyboard.down('Control');
  // With Control held the wheel zooms; without it, as further down, it turns to the next picture.
  await page.mouse.wheel({ deltaY: -100 });
  await sees('1 / 5|S01 · Platform, beat 1||115%');
  await page.mouse.wheel({ deltaY: 100 });
  await sees('1 / 5|S01 · Platform, beat 1||');
  await page.keyboard.up('Control');
  await page.mouse.click(300, 200, { count: 2 });
  await sees('1 / 5|S01 · Platform, beat 1||200%');

  // The step goes from 1 to 3, as shot 2 has no picture. A named file that is missing still gets
  // its turn, at 4.
  await page.keyboard.press('ArrowRight');
  await sees('3 / 5|S03 · Platform, beat 3||');
  assert.equal(await page.$eval('#lb-audio', (player) => player.checkVisibility()), false);
  await page.mouse.wheel({ deltaY: 100 });
  await sees('4 / 5|S04 · Platform, beat 4|⚠ IMAGE NOT FOUND — gone.jpg|');
  await page.keyboard.press('ArrowRight');
  await sees('1 / 5|S01 · Platform, beat 1||');
  await page.mouse.click(20, 100);
  assert.equal(await page.$eval('#lightbox', (viewer) => viewer.checkVisibility()), false);
});

test('clips play one by one, each with the sounds of its shot', async (t) => {
  const { app } = await openBoard(t, async (shots, folder) => {
    await writeFile(join(folder, 'clip.mp4'), await clip(LONG));
    await writeFile(join(folder, 'long.mp3'), await sound(LONG));
    await writeFile(join(folder, 'short.mp3'), await sound());
    Object.assign(shots[0]!, { video: 'clip.mp4', voAudio: 'long.mp3', audio: 'long.mp3', muteClipAudio: true });
    Object.assign(shots[1]!, { video: 'clip.mp4', voAudio: '', audio: 'short.mp3' });
    shots[2]!.video = 'gone.mp4';
  });
  const { page } = app;
  // The function is sent to the page as text, so it can use nothing but the video it is given.
  const player = <T>(read: (video: HTMLVideoElement) => T): Promise<T> =>
    page.$eval('#pq-video-overlay video', read as (video: Element) => T);
  const words = (): Promise<string> =>
    page.$$eval('.clip-box :is(b, span, p)', (all) => all.map(({ textContent }) => textContent).join(' '));

  await page.click(`${card(0)} .play`);
  // The volume tells whether the voice runs, even on a muted clip: it is below 0.5 while the voice
  // speaks and 1 again on pause.
  await until('the voice speaks', () => player(({ muted, volume }) => muted && volume < 0.5));
  await player((video) => video.pause());
  await until('it pauses with the clip', () => player(({ volume }) => volume === 1));
  assert.match(await words(), /^S01 1 \/ 3/);

  await page.keyboard.press('ArrowRight');
  await until('the next clip plays with its own sound', () => player(({ muted, paused }) => !muted && !paused));
  assert.match(await words(), /^S02 2 \/ 3/);
  await player((video) => video.focus());
  await page.keyboard.press('ArrowRight');
  assert.match(await words(), /^S02/, 'the arrows seek in the player that has the focus');
  await page.keyboard.press('Escape');
  assert.equal(await page.$('#pq-video-overlay video'), null);

  await page.click(`${card(2)} .play`);
  await until('the missing clip is named', async () => /can't be played here .*gone\.mp4/.test(await words()));
  // From the third of three clips the arrow starts over at S01, also when that clip cannot play.
  await page.keyboard.press('ArrowRight');
  assert.match(await words(), /^S01/);
  await page.keyboard.press('Escape');

  const chip = (index: number): Promise<string> => page.$eval(`${card(index)} .card-audio`, ({ textContent }) => textContent);
  await page.click(`${card(0)} .card-audio`);
  assert.equal(await chip(0), '■');
  await page.click(`${card(0)} .card-audio`);
  assert.equal(await chip(0), '♪');
  // Nobody stops this one: the short sound has to run out and set the chip back by itself.
  await page.click(`${card(1)} .card-audio`);
  await until('the sound is over', async () => (await chip(1)) === '♪');
});
