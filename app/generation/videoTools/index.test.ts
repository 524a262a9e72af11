/*
 * Takes frames from real clips through `extractFrame` and looks at the decoded pictures. It covers
 * a moment inside a clip, the alpha of a see-through one, and the wishes that must be refused with
 * their own words.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { clip } from '../../../test/support/media.ts';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { videoToolHandlers } from './index.ts';

test('a frame is taken from any moment of a clip, or from what is see-through in it', async (t) => {
  const studio = await testStudio(t);
  const folder = await openFilm(studio);
  const { extractFrame } = videoToolHandlers(studio);
  await writeFile(join(folder, 'Take 1.mp4'), await clip());
  // Red with an alpha of 0, in a ProRes format that stores alpha. The picture therefore has a
  // colour that its alpha must not show.
  execFileSync('ffmpeg', [
    '-v', 'error', '-f', 'lavfi', '-i', 'color=red@0:size=64x36:duration=1,format=yuva444p10le', '-c:v', 'prores_ks', join(folder, 'clear.mov'),
  ]);
  // Fails on a refusal, and otherwise gives the decoded picture to sharp, which can measure it.
  const frame = async (wish: Parameters<typeof extractFrame>[0]) => {
    const answer = await extractFrame(wish);
    assert.ok(answer.ok, JSON.stringify(answer));
    return sharp(Buffer.from(answer.dataUrl.replace('data:image/jpeg;base64,', ''), 'base64'));
  };

  const { width, height } = await (await frame({ src: 'Take 1.mp4', atSec: 1.5 })).metadata();
  assert.deepEqual([width, height], [320, 180]);
  // An alpha picture is black where nothing is opaque. If the colour were taken instead of the
  // alpha, red would be far above 20.
  const { dominant } = await (await frame({ src: join(folder, 'clear.mov'), alpha: true })).stats();
  assert.ok(dominant.r < 20 && dominant.g < 20, 'nothing of it is opaque');
  // The last two name a clip that exists, so they get past the search and are refused only by what
  // FFmpeg finds.
  const refusals: [wish: Parameters<typeof extractFrame>[0], error: RegExp][] = [
    [{ src: 'gone.mp4' }, /^Clip not found$/],
    [{ src: 'Take 1.mp4', atSec: 60 }, /^The clip ends before/],
    [{ src: 'Take 1.mp4', alpha: true }, /no alpha channel/],
  ];
  for (const [wish, error] of refusals) {
    const answer = await extractFrame(wish);
    assert.match(answer.ok ? 'a frame' : answer.error, error);
  }
});
