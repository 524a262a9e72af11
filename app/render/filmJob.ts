import { join } from 'node:path';
import { NO_PROJECT, filmFolder } from '../session.ts';
import { answering, CANCELLED, refuse, type Refusal } from '../core/answers.ts';
import { readNumber } from '../core/values.ts';
import { tryPlace } from '../files/wholeFile.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Studio } from '../studio.ts';
import { FINALCUT_RES } from './encoding.ts';
import { type FilmWork, withFilmWork } from './filmWork.ts';
import type { Cancelled, Delivered, FilmEnd, FilmFormat, FinalCutProgress, Rendering } from './types.ts';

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

type Naming = { title: string; ending: string };

/** Asks where the film is to be written, and renders it. */
async function write<Answer>(
  studio: Studio,
  program: string,
  project: string,
  { title, ending }: Naming,
  signal: AbortSignal,
  render: (work: FilmWork) => Promise<Answer>,
): Promise<Answer | Cancelled> {
  const stored = await loadProject(project).catch(() => null);
  const name = (stored?.name || 'movie').replace(/[^A-Za-z0-9_-]+/g, '_');
  const kinds = [{ name: 'MP4 Video', extensions: ['mp4'] }];
  const outPath = await studio.platform.dialogs.saveFile({ title, suggested: join(project, `${name}${ending}.mp4`), kinds });
  if (!outPath) return { ok: false, cancelled: true };
  await tryPlace(outPath);
  signal.throwIfAborted();
  const onProgress = (progress: FinalCutProgress): void => studio.send('finalcut:progress', progress);
  return withFilmWork(studio, { program, project, stored, outPath, signal, onProgress }, render);
}

const endOf = (answer: Delivered | Rendering | Cancelled): FilmEnd =>
  answer.ok ? { ok: true, outPath: answer.outPath, notices: answer.notices } : answer;

/** One film is written at a time; every answer but that of the finished film comes from here. */
export async function filmJob<Answer extends Delivered>(
  studio: Studio,
  naming: Naming,
  problem: string | null,
  render: (work: FilmWork) => Promise<Answer | Refusal>,
): Promise<Answer | Rendering | Cancelled> {
  const project = filmFolder(studio.session);
  const { ffmpeg } = studio;
  if (!ffmpeg) return refuse('ffmpeg is not bundled in this build');
  if (!project) return refuse(NO_PROJECT);
  if (problem) return refuse(problem);
  return studio.jobs.run(FILM_JOB, BUSY, async ({ signal }): Promise<Answer | Rendering | Cancelled> => {
    const answer = await answering<Answer | Rendering | Cancelled>(() => write(studio, ffmpeg, project, naming, signal, render));
    const ended = signal.aborted && !answer.ok ? { ...refuse(CANCELLED), cancelled: true } : answer;
    studio.send('finalcut:end', endOf(ended));
    return ended;
  });
}
