import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { flush, replaceOrAdd } from '../../files/wholeFile.ts';
import { A_ENC } from '../encoding.ts';
import { measureGain, measureLoudness } from '../ffmpeg/probes.ts';
import { parseProgress, SILENT } from '../ffmpeg/report.ts';
import { isOutOfSpace, runFfmpeg } from '../ffmpeg/run.ts';
import { LOUDNESS, loudnormFilter } from '../videoStages.ts';
import type { Film, Work } from './types.ts';

export type Finished = { file: string; seconds: number };

/** The arguments that open parts as one. Each is told how long it is: by itself it knows only the millisecond, which would add up. */
async function openParts(folder: string, list: string, parts: readonly Finished[]): Promise<string[]> {
  const lines = parts.map(({ file, seconds }) => `file '${file}'\nduration ${seconds.toFixed(6)}\n`);
  await writeFile(join(folder, list), lines.join(''));
  return ['-f', 'concat', '-safe', '0', '-i', list];
}

/**
 * Joins the parts of a film, with its sound at the right level and its subtitles, and puts it in place only when it is
 * whole. Answers where that is, how many subtitles it carries, and whether its sound is as loud as wished.
 */
export async function joinFilm(
  film: Pick<Film, 'normalize' | 'tracks'>,
  parts: { pictures: readonly Finished[]; sounds: readonly Finished[] },
  outPath: string,
  { program, folder, signal }: Work,
  tell: { measuring(): void; joining(seconds: number): void },
): Promise<{ path: string; tracks: number; isLevel: boolean }> {
  const pictures = await openParts(folder, 'pictures.txt', parts.pictures);
  const sound = await openParts(folder, 'sounds.txt', parts.sounds);
  const options = { cwd: folder, signal };

  let level: string[] = [];
  if (film.normalize) {
    tell.measuring();
    const gain = await measureGain(program, sound, LOUDNESS, options);
    const measured = gain === null ? await measureLoudness(program, sound, LOUDNESS, options).catch(() => null) : SILENT;
    signal.throwIfAborted();
    if (gain !== null) level = ['-af', `volume=${gain.toFixed(1)}dB`];
    else if (measured !== SILENT) level = ['-af', loudnormFilter(LOUDNESS, measured)];
  }

  tell.joining(0);
  const onLine = (line: string): void => {
    const progress = parseProgress(line);
    if (progress) tell.joining(progress.seconds);
  };
  const write = (path: string, tracks: Film['tracks'], filter: readonly string[]): Promise<void> => {
    const subtitles = tracks.flatMap(({ file }) => ['-i', file]);
    const maps = tracks.flatMap(({ iso3 }, i) => ['-map', `${i + 2}:s:0`, `-metadata:s:s:${i}`, `language=${iso3}`]);
    const args = [
      '-y', ...pictures, ...sound, ...subtitles, '-map', '0:v:0', '-map', '1:a:0', ...maps, '-c:v', 'copy', ...filter, ...A_ENC,
      ...(tracks.length ? ['-c:s', 'mov_text'] : []), '-movflags', '+faststart', '-f', 'mp4', path,
    ];
    return runFfmpeg(program, args, { ...options, onLine });
  };

  // A film without its extras is better than none, but one that can't be had must not cost the other.
  const orNone = <Extra>(extras: readonly Extra[]): (readonly Extra[])[] => (extras.length ? [extras, []] : [[]]);
  const wishes = orNone(film.tracks).flatMap((tracks) => orNone(level).map((filter) => ({ tracks, filter })));
  let carried = wishes[0]!;
  const path = await replaceOrAdd(outPath, async (path) => {
    let failure: Error | null = null;
    for (const wish of wishes) {
      carried = wish;
      failure = await write(path, wish.tracks, wish.filter).then(() => null, (error: Error) => error);
      signal.throwIfAborted();
      if (!failure || isOutOfSpace(failure)) break;
    }
    if (failure) throw failure;
    await flush(path);
    signal.throwIfAborted();
  });
  return { path, tracks: carried.tracks.length, isLevel: carried.filter.length === level.length };
}
