import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { scenes, sound } from '../../../test/support/media.ts';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { splitHandlers } from './split.ts';

/** The colour of every frame. */
async function coloursIn(clip: string): Promise<string> {
  const frames = execFileSync('ffmpeg', ['-v', 'error', '-i', clip, '-vf', 'scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']);
  return [...frames.toString('latin1').matchAll(/[^]{3}/g)]
    .map(([frame]) => [...Buffer.from(frame, 'latin1')])
    .map((colour) => 'rgb'[colour.indexOf(Math.max(...colour))])
    .join('');
}

test('a clip is split into its scenes to the frame, and odd sizes lose a line', async (t) => {
  const studio = await testStudio(t);
  const folder = await openFilm(studio);
  const { splitClipToShots } = splitHandlers(studio);
  // Cuts between two thousandths of a second, as films of 24 frames have them.
  const src = await scenes(folder, 'My 50%d.Edit.mp4', [25, 31, 26, 40, 33], '131x75');

  const found = await splitClipToShots({ src, detectOnly: true });
  assert.deepEqual(found, {
    ok: true, count: 5, totalDuration: 6.46,
    segments: [
      { start: 0, duration: 1.04 }, { start: 1.04, duration: 1.29 }, { start: 2.33, duration: 1.08 }, { start: 3.42, duration: 1.67 },
      { start: 5.08, duration: 1.38 },
    ],
  });
  assert.deepEqual(readdirSync(folder).filter((name) => name === 'imports'), []);
  // The last scene ends with its picture, however long the clip is heard.
  execFileSync('ffmpeg', ['-v', 'error', '-i', src, '-f', 'lavfi', '-i', 'sine=duration=9', '-map', '0:v', '-map', '1:a', '-c:v', 'copy', join(folder, 'heard.mp4')]);
  assert.deepEqual(await splitClipToShots({ src: 'heard.mp4', detectOnly: true }), found);

  const made = await splitClipToShots({ src });
  assert.ok(made.ok, JSON.stringify(made));
  const colours = await Promise.all(made.segments.map(({ video }) => coloursIn(join(folder, video!))));
  assert.deepEqual(colours, ['r'.repeat(25), 'g'.repeat(31), 'b'.repeat(26), 'r'.repeat(40), 'g'.repeat(33)]);
  const { width, height } = await sharp(join(folder, made.segments[2]!.poster!)).metadata();
  assert.deepEqual([width, height], [130, 74]);
  assert.match(made.dir!, /^imports\/split_my_50_d_edit_\w+$/);

  assert.deepEqual(await splitClipToShots({ src: 'gone.mp4' }), { ok: false, error: 'Clip not found' });
  await writeFile(join(folder, 'tone.mp3'), await sound());
  assert.deepEqual(await splitClipToShots({ src: 'tone.mp3' }), { ok: false, error: 'This clip has no picture.' });
});
