/*
 * Runs the animatic handlers on real stills and a real sound, then examines what lies on disk
 * afterwards. A shared setup gives each test its own studio and film, with shortcuts that begin an
 * export, send a still and list what was left behind. One test follows exports through to a
 * finished film in three formats; the other ends them early in several ways, and the text of an
 * earlier film at the same path has to outlive them all.
 */
import assert from 'node:assert/strict';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { picture, sound } from '../../../test/support/media.ts';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { leaveProject } from '../../session.ts';
import { runFfmpegCapture } from '../ffmpeg/run.ts';
import type { AnimaticFrame, AnimaticRequest } from '../types.ts';
import { animaticHandlers } from './animatic.ts';

/**
 * Both sizes are odd, so the rounding shows: 321 by 181 has to come out as 320 by 180.
 */
const WANTED: AnimaticRequest = { format: 'mp4', fps: 24, w: 321, h: 181, quality: 2, suggestedName: 'Film.MP4' };

async function exporting(t: TestContext) {
  const studio = await testStudio(t);
  // With the temporary folder set to userData, one listing in leftovers shows the folders of
  // exports as well as what lies beside the saved films.
  const platform = { ...studio.platform, folders: { ...studio.platform.folders, temp: studio.userData } };
  const film = await openFilm(studio);
  await writeFile(join(film, 'tone.mp3'), await sound());
  const api = animaticHandlers({ ...studio, platform });
  const stills = await Promise.all([0, 1, 2].map(async (number) => (await picture(number)).toString('base64')));
  const out = (name: string): string => join(studio.userData, name);
  return {
    studio, api, film, out,
    async begin(path: string, wanted: Partial<AnimaticRequest> = {}) {
      // The save dialog takes its answer from here, so the path must be in place before
      // animaticBegin asks.
      studio.dialogAnswers.push(path);
      return api.animaticBegin({ ...WANTED, ...wanted });
    },
    send: (number: number, dur: number, audio?: string) => api.animaticFrame({ jpeg: stills[number], dur, audio } as AnimaticFrame),
    leftovers: async () => (await readdir(studio.userData)).filter((name) => name.startsWith('zemro-anim-') || name.includes('.tmp')),
  };
}

test('stills become a film of any kind, each as long as it is held, with its sound', async (t) => {
  const { api, begin, send, out, leftovers } = await exporting(t);
  for (const [format, codecs] of [['mp4', ['h264', 'aac']], ['webm', ['vp9', 'opus']], ['mov', ['prores', 'pcm_s16le']]] as const) {
    const path = out(`film.${format}`);
    await writeFile(path, 'an earlier film');
    assert.deepEqual(await begin(path, { format }), { ok: true });
    // A sound that is named but not there counts as skipped, while an empty name asks for none and
    // doesn't count: hence audioSkipped is 1.
    for (const [number, dur, audio] of [[0, 0.5, 'gone.mp3'], [1, 1 / 24, ''], [2, 2, 'tone.mp3']] as const) {
      assert.deepEqual(await send(number, dur, audio), { ok: true });
    }
    assert.deepEqual(await api.animaticFinish(), { ok: true, path, audioSkipped: 1 });
    const { err } = await runFfmpegCapture('ffmpeg', ['-i', path, '-map', '0:v', '-f', 'null', '-']);
    assert.match(err, new RegExp(`Video: ${codecs[0]}.* 320x180`));
    assert.match(err, new RegExp(`Audio: ${codecs[1]}`));
    // ffmpeg reports its count again and again, so only the last one is the total: 12 + 1 + 48
    // frames at 24 a second make 61.
    assert.equal(err.match(/frame= *(\d+)/g)?.at(-1)?.replace(/\D/g, ''), '61', format);
    // The sound begins with the third still.
    const silence = await runFfmpegCapture('ffmpeg', ['-i', path, '-af', 'silencedetect=n=-50dB:d=0.2', '-f', 'null', '-']);
    // The first two stills last 13 frames, and 13 / 24 is about 0.54 seconds.
    assert.match(silence.err, /silence_end: 0\.5[3-9]/);
  }
  assert.deepEqual(await leftovers(), []);
});

test('an export that is cancelled, left or broken leaves the earlier film and nothing else', async (t) => {
  const { studio, api, begin, send, out, leftovers } = await exporting(t);
  const path = out('film.mp4');
  await writeFile(path, 'an earlier film');
  assert.deepEqual(await api.animaticFinish(), { ok: false, error: 'No export in progress' });
  await begin(path);
  assert.deepEqual(await api.animaticFinish(), { ok: false, error: 'No frames to export.' });

  await begin(path, { w: 1920, h: 1080 });
  // Half an hour of film keeps the encoder busy well beyond the 300 ms after which the cancel
  // comes.
  for (let i = 0; i < 3; i++) await send(i, 600);
  const finishing = api.animaticFinish();
  // Needs no path for the dialog, since a running encoding is refused before the dialog opens.
  assert.match(JSON.stringify(await api.animaticBegin(WANTED)), /still rendering/);
  setTimeout(() => void api.animaticCancel(), 300);
  assert.deepEqual(await finishing, { ok: false, error: 'cancelled' });

  await begin(path);
  // Decodes to three bytes that are no picture, so it is the encoder that fails, not the sending.
  await api.animaticFrame({ jpeg: 'AAAA', dur: 1 });
  assert.match(JSON.stringify(await api.animaticFinish()), /Video encoding failed \(MP4\).*Full log/);
  assert.match(await readFile(out('animatic-export.log'), 'utf8'), /frames=1 320x180@24 q=2 audio=0 skipped=0 total=1.00s/);

  await begin(path);
  await send(0, 1);
  await begin(path);
  assert.equal((await leftovers()).length, 1, 'the folder of an export that was given up is gone');
  await leaveProject(studio);
  assert.deepEqual(await leftovers(), []);
  assert.equal(await readFile(path, 'utf8'), 'an earlier film');
});
