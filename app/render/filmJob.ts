import { stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { NO_PROJECT, openFolder } from '../accounts/session.ts';
import { answering, CANCELLED, refuse, type Refusal } from '../core/answers.ts';
import { limited } from '../core/limited.ts';
import { readNumber } from '../core/values.ts';
import { inTemporaryFolder } from '../files/temporaryFolder.ts';
import { shotPlaces } from '../project/boardOrder.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Grade, LoadedProject } from '../project/records.ts';
import { loadApiKey } from '../settings/keyVault.ts';
import type { Studio } from '../studio.ts';
import { FINALCUT_RES } from './encoding.ts';
import { mergeGradeForBake } from '../film/gradeBake.ts';
import { type Probed, probeMedia } from './ffmpeg/probes.ts';
import type { Trouble, Work } from './film/types.ts';
import { findLut } from './luts.ts';
import type { Translate } from './subtitleStage.ts';
import { translateSubtitleCues } from './subtitles/translate.ts';
import type { Cancelled, FilmFormat, Rendering } from './types.ts';
import { makeLutStager } from './videoStages.ts';

/** The one job that writes a film, whoever asked for it. */
export const FILM_JOB = 'film';
const BUSY = 'A render/export is already running — cancel it first.';

/** Sizes are even: half the points of a film carry no colour of their own. */
export function readFormat({ width, height, resolution, fps }: FilmFormat): { width: number; height: number; fps: number } {
  const even = (size = 0): number => Math.floor(size / 2) * 2;
  const rate = readNumber(fps);
  const [named, lines] = FINALCUT_RES[resolution ?? ''] ?? FINALCUT_RES['1080p']!;
  const isGiven = even(width) > 0 && even(height) > 0;
  return { width: isGiven ? even(width) : named, height: isGiven ? even(height) : lines, fps: rate > 0 ? rate : 24 };
}

export type FilmWork = Work & {
  outPath: string;
  /** The film's folder, and the film as stored; none when it can't be read. */
  project: string;
  stored: LoadedProject | null;
  stageLut(name: string): Promise<string>;
  /** Tells what a file holds; it looks only once. */
  probe(path: string): Promise<Probed>;
  translate: Translate;
};

/** Probes many files, each once, a few at a time. */
function probing(program: string, signal: AbortSignal): (path: string) => Promise<Probed> {
  const inTurn = limited(8);
  const known = new Map<string, Promise<Probed>>();
  return (path) => {
    const result = known.get(path) ?? inTurn(() => probeMedia(program, path, signal));
    known.set(path, result);
    return result;
  };
}

/** What an interrupted download leaves holds no sound. */
export const SMALLEST_SOUND = 257;

/** The whole path of a file that a page names, or nothing when it isn't there. */
export async function fileThere(project: string, path?: string, smallest = 1): Promise<string> {
  const whole = path ? resolve(project, path) : '';
  const file = whole && (await stat(whole).catch(() => null));
  return file && file.isFile() && file.size >= smallest ? whole : '';
}

/** The grade of a shot under the film's look, with its LUT where FFmpeg finds it. */
export async function bakeGrade(look: unknown, shot: unknown, stageLut: FilmWork['stageLut']): Promise<Grade | null> {
  const grade = mergeGradeForBake(look, shot);
  return grade && { ...grade, lut: (await stageLut(grade.lut)) || (await stageLut(grade.match?.lut ?? '')), match: undefined };
}

type Naming = { title: string; ending: string };

/** Asks where the film is to be written, and does the work in a folder that is gone afterwards. */
async function write<Answer>(
  studio: Studio,
  program: string,
  project: string,
  { title, ending }: Naming,
  signal: AbortSignal,
  work: (film: FilmWork) => Promise<Answer>,
): Promise<Answer | Cancelled> {
  const { platform } = studio;
  const stored = await loadProject(project).catch(() => null);
  const name = (stored?.name || 'movie').replace(/[^A-Za-z0-9_-]+/g, '_');
  const kinds = [{ name: 'MP4 Video', extensions: ['mp4'] }];
  const outPath = await platform.dialogs.saveFile({ title, suggested: join(project, `${name}${ending}.mp4`), kinds });
  if (!outPath) return { ok: false, cancelled: true };
  signal.throwIfAborted();
  const apiKey = loadApiKey(studio);
  return inTemporaryFolder(platform.folders.temp, 'zemro-cut-', (folder) =>
    work({
      program, folder, signal, outPath, project, stored,
      onProgress: (progress) => studio.send('finalcut:progress', progress),
      translate: apiKey ? (cues, language) => translateSubtitleCues(studio.web, apiKey, cues, language, signal) : null,
      probe: probing(program, signal),
      stageLut: makeLutStager(folder, (lut) => findLut(studio, project, lut)),
    }),
  );
}

/** One film is written at a time; every answer but that of the finished film comes from here. */
export async function filmJob<Answer extends { ok: true }>(
  studio: Studio,
  naming: Naming,
  problem: string | null,
  work: (film: FilmWork) => Promise<Answer | Refusal>,
): Promise<Answer | Rendering | Cancelled> {
  const project = openFolder(studio.session);
  const { ffmpeg } = studio;
  if (!ffmpeg) return refuse('ffmpeg is not bundled in this build');
  if (!project) return refuse(NO_PROJECT);
  if (problem) return refuse(problem);
  return studio.jobs.run(FILM_JOB, BUSY, async ({ signal }): Promise<Answer | Rendering | Cancelled> => {
    const answer = await answering<Answer | Rendering | Cancelled>(() => write(studio, ffmpeg, project, naming, signal, work));
    return signal.aborted && !answer.ok ? { ...refuse(CANCELLED), cancelled: true } : answer;
  });
}

const TROUBLES: Record<Trouble['what'], (shot: string) => string> = {
  still: (shot) => `The clip of ${shot} can’t be read; the film shows its still instead.`,
  black: (shot) => `The film stays black where ${shot} can’t be shown.`,
  overlay: (shot) => `The overlay from ${shot} can’t be read and was left out.`,
  sound: (shot) => `A sound of ${shot} can’t be read and was left out.`,
};

/** What went otherwise than planned, with each shot by the name its maker knows. */
export function troubleNotices(troubles: readonly Trouble[], project: LoadedProject | null): string[] {
  const codes = new Map(project && shotPlaces(project).map(({ shot }) => [shot.id, shot.code]));
  const sentences = troubles.map(({ shotId, what }) => TROUBLES[what](codes.has(shotId) ? `shot ${codes.get(shotId)}` : 'a shot'));
  return [...new Set(sentences)];
}
