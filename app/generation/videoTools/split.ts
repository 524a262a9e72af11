import { mkdir, rm } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { ensureFolder } from '../../files/wholeFile.ts';
import { NO_PROJECT, filmFolder } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, refuse } from '../../core/answers.ts';
import { mediaBaseName, withoutExtension } from '../../core/fileNames.ts';
import { timeStamp } from '../../core/ids.ts';
import { hundredths } from '../../core/rounding.ts';
import { clampNumber } from '../../core/values.ts';
import { createFresh } from '../../files/createFresh.ts';
import { COLOUR_FLAGS, EVEN_SIZE, FILM_COLOURS, fixed, natural, TO_FILM, V_ENC } from '../../render/encoding.ts';
import { extractVideoPoster, NO_PICTURE, probeColours, type Probed } from '../../render/ffmpeg/probes.ts';
import { parseProgress } from '../../render/ffmpeg/report.ts';
import { runFfmpeg } from '../../render/ffmpeg/run.ts';
import { detectSceneCuts } from '../../render/learnCut.ts';
import type { Studio } from '../../studio.ts';
import type { SplitClip, SplitProgress, SplitSegment, SplitWish } from '../types.ts';
import { findMedia } from './media.ts';
import { type Segment, segmentsBetween } from './segments.ts';

/** A finished edit is cut at its cuts into one clip for each scene. */

const SHORTEST_CLIP = 0.5;
const MOST_SEGMENTS = 300;
const SEGMENT_MS = 10 * 60_000;
/** Each scene begins a little ahead of its first frame, and ends a little ahead of the next one's. */
const AHEAD = 0.002;

const rounded = ({ start, duration }: Segment): Segment => ({ start: hundredths(start), duration: hundredths(duration) });

/** Encoded anew: copied, a clip would begin at the last whole frame before its scene. */
const segmentArgs = (clip: string, colours: Probed, { start, duration }: Segment, output: string): string[] => [
  '-y', '-ss', fixed(Math.max(0, start - AHEAD), 6), '-i', clip, '-t', fixed(duration - AHEAD, 6),
  '-vf', [...natural(colours), EVEN_SIZE, TO_FILM, FILM_COLOURS].join(), '-sn', ...V_ENC, ...COLOUR_FLAGS, '-c:a', 'aac', '-b:a', '160k', '-movflags', '+faststart', output,
];

export function splitHandlers(studio: Studio): Handlers<'splitClipToShots'> {
  const { ffmpeg, jobs, session, send } = studio;

  async function split(program: string, folder: string, { src, threshold, minLen, detectOnly }: SplitWish, signal: AbortSignal): Promise<SplitClip> {
    const clip = await findMedia(studio, src, 'clip', 'sound');
    if (!clip) return refuse('Clip not found');
    const tell = (stage: SplitProgress['stage'], done = 0, total = 1): void => send('clipsplit:progress', { stage, done, total });

    tell('probe');
    const probed = await probeColours(program, clip, signal);
    const { shown: dur, vcodec } = probed;
    signal.throwIfAborted();
    if (dur < SHORTEST_CLIP) return refuse('Could not read the clip duration');
    if (!vcodec) return refuse(NO_PICTURE);

    tell('detect');
    const onLine = (line: string): void => {
      const progress = parseProgress(line);
      if (progress) tell('detect', Math.min(progress.seconds, dur), dur);
    };
    const cuts = await detectSceneCuts(program, clip, clampNumber(threshold || 0.3, 0.05, 0.9, 0.3), { signal, onLine });
    signal.throwIfAborted();
    const segments = segmentsBetween(cuts.map(({ time }) => time), dur, clampNumber(minLen || 1, 0.4, 30, 1));
    const found = { ok: true as const, count: segments.length, totalDuration: hundredths(dur) };
    if (detectOnly) return { ...found, segments: segments.map(rounded) };
    if (segments.length > MOST_SEGMENTS) {
      return refuse(`Detected ${segments.length} segments — raise the minimum shot length or lower the sensitivity, then try again.`);
    }

    const base = mediaBaseName(withoutExtension(clip), 32) || 'clip';
    await ensureFolder(join(folder, 'imports'));
    const name = await createFresh((one) => mkdir(join(folder, 'imports', one)), `split_${base}_${timeStamp()}`);
    const dir = posix.join('imports', name);
    try {
      const made: SplitSegment[] = [];
      for (const [index, segment] of segments.entries()) {
        tell('split', index, segments.length);
        const path = posix.join(dir, `shot_${String(index + 1).padStart(3, '0')}`);
        const [video, poster] = [`${path}.mp4`, `${path}.jpg`];
        await runFfmpeg(program, segmentArgs(clip, probed, segment, join(folder, video)), { timeoutMs: SEGMENT_MS, signal });
        const hasPoster = await extractVideoPoster(program, join(folder, video), join(folder, poster));
        made.push({ ...rounded(segment), video, poster: hasPoster ? poster : '' });
      }
      signal.throwIfAborted();
      tell('split', segments.length, segments.length);
      return { ...found, segments: made, dir };
    } catch (error) {
      // A half of the scenes is of no use to anybody, and may have filled the disk.
      await rm(join(folder, dir), { recursive: true, force: true });
      throw error;
    }
  }

  return {
    splitClipToShots: (wish) =>
      answering<SplitClip>(async () => {
        if (!ffmpeg) return refuse('ffmpeg not available');
        const folder = filmFolder(session);
        if (!folder) return refuse(NO_PROJECT);
        const name = wish.detectOnly ? 'scenes' : 'split';
        // Whoever looks for cuts again has closed the dialog that asked before.
        if (wish.detectOnly) jobs.abort(name);
        return jobs.run(name, 'A clip is being split already — wait for it to finish.', ({ signal }) => split(ffmpeg, folder, wish, signal));
      }),
  };
}
