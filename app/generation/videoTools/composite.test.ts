/*
 * Makes real footage with FFmpeg, sends it through the composite handlers and compares single
 * pixels of what comes back. Each test opens a film, puts a foreground and a background into its
 * folder, and asks for a preview or a render. One pixel is then read where the background must
 * show and one where the subject must stand. Colours are compared with some room, as both JPEG and
 * video change them slightly. The tests start `ffmpeg` by name, so it has to be on the path.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { filmAtWork } from '../../../test/support/filmAtWork.ts';
import { greenScreen } from '../../../test/support/media.ts';
import { FILM_COLOURS, TO_FILM } from '../../render/encoding.ts';
import { probeMedia } from '../../render/ffmpeg/probes.ts';
import { compositeHandlers } from './composite.ts';
import { videoToolHandlers } from './index.ts';

/**
 * The picture is cropped to one pixel, loses its alpha and is read as raw bytes, so the answer is
 * [red, green, blue]. A path and a buffer both work; a position outside the picture makes sharp
 * throw.
 */
const colourAt = async (picture: string | Buffer, left: number, top: number): Promise<number[]> =>
  [...(await sharp(picture).extract({ left, top, width: 1, height: 1 }).removeAlpha().raw().toBuffer())];

/**
 * Every channel must differ by less than `most`: with 8, a 200 may be read as 207 but not as 208.
 */
const isNear = (colour: readonly number[], other: readonly number[], most = 8): void =>
  assert.ok(colour.every((part, index) => Math.abs(part - other[index]!) < most), `${colour.join()} is not ${other.join()}`);

/**
 * The same colour as c8643c in the hexadecimal values below: c8 is 200, 64 is 100 and 3c is 60.
 * SKY has red and blue swapped, so a mix-up of channels would show.
 */
const SUBJECT = [200, 100, 60];
const SKY = [60, 100, 200];

test('footage from before a green screen stands over a new background, in its own colours', async (t) => {
  const { studio, folder, shotNow } = await filmAtWork(t, [{ id: 'one', video: 'ai-video/before.mp4', videoModel: 'Kling' }]);
  const { compositePreview, compositeRender } = compositeHandlers(studio);
  // Both sides are odd on purpose of the size check below: the render must come out at 1280 by
  // 720. The ending of the name matters too, as it has to return in the name of the render.
  const fgPath = await greenScreen(folder, 'take_lipsync.mp4', '1281x721');
  // FFmpeg reads %d in the name of a still as a place for a number, so this file is only found if
  // it is staged under another name first.
  const bgPath = 'sky 50%d.png';
  // A square behind wide footage: it has to fill the frame for the corner pixel to be sky.
  await sharp({ create: { width: 900, height: 900, channels: 3, background: { r: 60, g: 100, b: 200 } } }).toFile(join(folder, bgPath));

  // The key colour is picked from a frame, which must show it as it is.
  const frame = await videoToolHandlers(studio).extractFrame({ src: fgPath });
  const dataOf = (dataUrl: string): Buffer => Buffer.from(dataUrl.split(',')[1]!, 'base64');
  // If the frame was refused, the buffer is empty and sharp throws, so a refusal fails the test
  // here as well.
  isNear(await colourAt(dataOf(frame.ok ? frame.dataUrl : ''), 20, 20), [0, 200, 0]);

  // c8 is 200, so this is the green that the frame above has just shown. Preview and render share
  // the key and must agree.
  const key = { fgPath, bgPath, bgIsImage: true, color: '0x00c800', despill: true };
  const preview = await compositePreview({ ...key, previewSec: 0.2 });
  assert.ok(preview.ok, JSON.stringify(preview));
  isNear(await colourAt(dataOf(preview.dataUrl), 20, 20), SKY);
  isNear(await colourAt(dataOf(preview.dataUrl), 640, 360), SUBJECT);

  const made = await compositeRender({ ...key, shotId: 'one', shotCode: 'S 01' });
  assert.ok(made.ok, JSON.stringify(made));
  // It still says the words of its recording, which the film lays over it.
  assert.match(made.relativePath, /_lipsync\.mp4$/);
  const clip = join(folder, made.relativePath);
  const { w, h, hasAudio } = await probeMedia(studio.ffmpeg!, clip);
  // The background is a still and has no sound, so the sound found here can only come from the
  // footage.
  assert.deepEqual([w, h, hasAudio], [1280, 720, true]);
  // The footage has 24 frames a second, and keeps them.
  assert.match(String(execFileSync('ffmpeg', ['-i', clip, '-f', 'null', '-', '-progress', '-'], { stdio: 'pipe' })), /frame=24\n/);
  isNear(await colourAt(join(folder, made.poster!), 640, 360), SUBJECT);

  const { video, src, compBg, videoVersions } = await shotNow();
  assert.deepEqual([video, src, compBg], [made.relativePath, made.poster, bgPath]);
  // The clip that the shot had before stays in its versions, ahead of the new one.
  assert.deepEqual(videoVersions.map(({ path }) => path), ['ai-video/before.mp4', video]);
});

test('somebody in grey before a blue screen stays whole', async (t) => {
  const { studio, folder } = await filmAtWork(t, [{ id: 'one' }]);
  // The subject is 110, 110, 140: grey with a little more blue than red or green. A key that
  // reaches too far would take part of it for the screen, and the wall would shine through.
  const fgPath = await greenScreen(folder, 'blue.mp4', '320x180', ['0000d8', '6e6e8c']);
  await sharp({ create: { width: 320, height: 180, channels: 3, background: '#c8643c' } }).toFile(join(folder, 'wall.png'));
  const seen = await compositeHandlers(studio).compositePreview({ fgPath, bgPath: 'wall.png', bgIsImage: true, color: '0x0000d8', similarity: 0.2 });
  assert.ok(seen.ok, JSON.stringify(seen));
  const picture = Buffer.from(seen.dataUrl.split(',')[1]!, 'base64');
  isNear(await colourAt(picture, 20, 20), SUBJECT);
  isNear(await colourAt(picture, 160, 90), [0x6e, 0x6e, 0x8c]);
});

test('what phones and cinema cameras record is keyed and shown as players show it', async (t) => {
  const { studio, folder } = await filmAtWork(t, [{ id: 'one' }]);
  const { compositeRender } = compositeHandlers(studio);
  const take = await greenScreen(folder, 'take.mp4', '320x180');
  const convert = (name: string, ...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-i', take, ...args, join(folder, name)]);
  // The take goes to linear light, then to the wide BT.2020 colours with the HLG curve in ten
  // bits. Both zscale steps name the same peak, so the brightness is meant to survive the way
  // there and back.
  const toHlg = `${TO_FILM},${FILM_COLOURS},zscale=t=linear:npl=203,format=gbrpf32le,zscale=p=bt2020:t=arib-std-b67:m=bt2020nc:r=tv:npl=203,format=yuv420p10`;
  // The pixels alone don't say how they are coded; these tags do, and the reader relies on them to
  // turn the colours back.
  convert('phone.mp4', '-vf', toHlg, '-colorspace', 'bt2020nc', '-color_trc', 'arib-std-b67', '-color_primaries', 'bt2020');
  // 160 stored pixels, each shown twice as wide, make a picture of 320. The size checks below fail
  // if the stored width is used instead.
  convert('wide.mp4', '-vf', 'scale=160:180,setsar=2');
  await sharp({ create: { width: 320, height: 180, channels: 3, background: '#3c64c8' } }).toFile(join(folder, 'sky.png'));
  for (const fgPath of ['phone.mp4', 'wide.mp4']) {
    const made = await compositeRender({ fgPath, bgPath: 'sky.png', bgIsImage: true, color: '0x00c800', despill: true, shotId: 'one' });
    assert.ok(made.ok, JSON.stringify(made));
    const { w, h } = await probeMedia(studio.ffmpeg!, join(folder, made.relativePath));
    assert.deepEqual([w, h], [320, 180], fgPath);
    isNear(await colourAt(join(folder, made.poster!), 10, 10), SKY);
    isNear(await colourAt(join(folder, made.poster!), 160, 90), SUBJECT);
    const frame = await videoToolHandlers(studio).extractFrame({ src: fgPath });
    const picture = Buffer.from(frame.ok ? frame.dataUrl.split(',')[1]! : '', 'base64');
    assert.equal((await sharp(picture).metadata()).width, 320);
    // The green gets more room than usual here, 20 instead of 8.
    isNear(await colourAt(picture, 10, 10), [0, 200, 0], 20);
  }
});

test('a clip that is see-through needs no key, and the shorter picture ends the composite', async (t) => {
  const { studio, folder } = await filmAtWork(t, [{ id: 'one' }]);
  const { compositeRender } = compositeHandlers(studio);
  const fgPath = join(folder, 'cut out.webm');
  // The box covers 100 to 199 across and 50 to 129 down, so 150, 90 lies in it and 10, 10 outside.
  // With replace=1 it writes its own alpha instead of being blended into a picture that is fully
  // see-through.
  const seeThrough = 'color=black@0:size=320x180:rate=24:duration=3,format=yuva420p,drawbox=100:50:100:80:0xc8643c@1:fill:replace=1';
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', seeThrough, '-f', 'lavfi', '-i', 'sine=duration=3', '-c:v', 'libvpx-vp9', fgPath]);
  const sky = 'color=0x3c64c8:size=640x360:rate=30:duration=1';
  // The sound runs for two seconds and the picture for one, so the length of the file would be the
  // wrong measure. The composite must last one second.
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', sky, '-f', 'lavfi', '-i', 'sine=duration=2', '-pix_fmt', 'yuv420p', join(folder, 'sky.mp4')]);

  const made = await compositeRender({ fgPath, bgPath: 'sky.mp4', preKeyed: true, shotId: 'one' });
  assert.ok(made.ok, JSON.stringify(made));
  isNear(await colourAt(join(folder, made.poster!), 10, 10), SKY);
  isNear(await colourAt(join(folder, made.poster!), 150, 90), SUBJECT);
  assert.ok(Math.abs((await probeMedia(studio.ffmpeg!, join(folder, made.relativePath))).dur - 1) < 0.1);

  // No shot has this id, so the render succeeds and only saving fails. The error must then say
  // where the clip is.
  const lost = await compositeRender({ fgPath, bgPath: 'sky.mp4', preKeyed: true, shotId: 'gone' });
  assert.ok(!lost.ok && lost.error.includes(lost.relativePath!), JSON.stringify(lost));
});
