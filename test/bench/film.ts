/*
 * Renders the same film twice, once through the app's final cut and once with a single FFmpeg
 * command, and prints both times with their ratio. Both paths read one generated clip and one
 * generated still from a temporary project, and both take their shots from the same list, so
 * durations and order agree. The project is removed once the app is disposed of.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { findFfmpeg } from '../../app/render/ffmpeg/find.ts';
import { runFfmpeg } from '../../app/render/ffmpeg/run.ts';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { startApp } from '../support/startApp.ts';
import { compared, timed } from './figures.ts';

const SHOTS = 60;
/**
 * Stills and clips differ in size, but concat wants the same size and pixel shape from all its
 * inputs. Each picture is shrunk or enlarged to fit 1920 by 1080, then padded evenly.
 */
const FIT = 'scale=1920:1080:force_original_aspect_ratio=decrease,pad=1920:1080:(ow-iw)/2:(oh-ih)/2,setsar=1,format=yuv420p';

/** A film of 40 stills and 20 clips, beside one command written by hand that makes the same. */
export async function film(): Promise<void> {
  const project = mkdtempSync(join(tmpdir(), 'zemro-render-'));
  const ffmpeg = findFfmpeg(process.platform, process.env);
  if (!ffmpeg) throw new Error('FFmpeg is missing.');
  const clip = ['-f', 'lavfi', '-i', 'testsrc2=s=1280x720:r=24:d=5', '-f', 'lavfi', '-i', 'sine=d=5', '-pix_fmt', 'yuv420p'];
  await runFfmpeg(ffmpeg, [...clip, join(project, 'clip.mp4')]);
  const noise = { type: 'gaussian', mean: 120, sigma: 25 } as const;
  const still = sharp({ create: { width: 2848, height: 1600, channels: 3, background: '#000', noise } }).blur(2);
  await still.jpeg({ quality: 88 }).toFile(join(project, 'still.jpg'));
  writeFileSync(join(project, PROJECT_FILE), JSON.stringify({ name: 'Film', acts: [] }));
  const items = Array.from({ length: SHOTS }, (_, i) => {
    // Each third shot is a clip. Durations run 3, 4, 5 seconds, so a clip shot lasts 5 seconds,
    // just the length of the generated clip, and the film lasts 20 times 12, or 240 seconds.
    const isClip = i % 3 === 2;
    return { id: `s${i}`, duration: 3 + (i % 3), lockDur: true, video: isClip ? 'clip.mp4' : '', src: isClip ? '' : 'still.jpg' };
  });

  const app = await startApp({ user: true, project });
  const studio = async (): Promise<void> => {
    // An answer is queued before each run, as the warm-up run needs a path of its own too.
    app.dialogs.answers.push(join(project, 'film.mp4'));
    const answer = await app.api('assembleFinalCut', { items, cutTemplate: 'uniform' });
    if (!answer.ok) throw new Error(answer.error);
  };

  // A still is a single frame: loop repeats it without end, setpts gives the copies times 1/24
  // second apart, and trim ends them. Stills also get silence, because concat expects sound from
  // every segment.
  const graph = items.flatMap(({ duration, video }, i) => [
    video
      ? `[${i}:v]fps=24,${FIT},trim=duration=${duration}[v${i}]`
      : `[${i}:v]${FIT},loop=-1:1,setpts=N/24/TB,fps=24,trim=duration=${duration}[v${i}]`,
    `${video ? `[${i}:a]aresample=48000,aformat=channel_layouts=stereo` : 'anullsrc=cl=stereo:r=48000'},atrim=duration=${duration}[a${i}]`,
  ]);
  // The labels must alternate picture and sound, shot by shot: [v0][a0][v1][a1] and so on.
  const joined = `${items.map((_, i) => `[v${i}][a${i}]`).join('')}concat=n=${SHOTS}:v=1:a=1[v][a]`;
  const byHand = (): Promise<void> =>
    runFfmpeg(ffmpeg, [
      '-y', ...items.flatMap(({ video, src }) => ['-i', join(project, video || src)]), '-filter_complex', [...graph, joined].join(';'),
      '-map', '[v]', '-map', '[a]', '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20', '-b:a', '192k', join(project, 'hand.mp4'),
    ]);

  compared(`a film of ${SHOTS} shots`, await timed(1, studio), 'one command written by hand', await timed(1, byHand));
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
}
