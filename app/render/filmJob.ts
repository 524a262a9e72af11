import { join } from 'node:path';
import { answering, CANCELLED, messageOf, refuse, type Refusal } from '../core/answers.ts';
import { exportName, startInBytes } from '../core/fileNames.ts';
import { readNumber } from '../core/values.ts';
import { tryPlace } from '../files/wholeFile.ts';
import { EXPORT_SIZES, FINALCUT_RES, sizeCalled } from '../film/shape.ts';
import type { Film } from '../project/films.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Machine } from '../studio.ts';
import { type FilmWork, withFilmWork } from './filmWork.ts';
import { removeOldSubtitles, writtenAt } from './subtitleStage.ts';
import type { Cancelled, Delivered, FilmFormat, FinalCutProgress, Rendering } from './types.ts';

/** The one job that writes a film, whoever asked for it. */
export const FILM_JOB = 'film';
const BUSY = 'A render/export is already running — cancel it first.';

/** Sizes are even: half the points of a film carry no colour of their own. */
export function readFormat({ width, height, resolution, fps }: FilmFormat): { width: number; height: number; fps: number } {
  const even = (size = 0): number => Math.floor(size / 2) * 2;
  const rate = readNumber(fps);
  const [named, lines] = FINALCUT_RES[sizeCalled(EXPORT_SIZES, resolution ?? '') ?? '1080p'];
  const isGiven = even(width) > 0 && even(height) > 0;
  return { width: isGiven ? even(width) : named, height: isGiven ? even(height) : lines, fps: rate > 0 ? rate : 24 };
}

/** What whoever orders a film brings along. */
type Door = {
  /** The place to write it to, asked once the film may begin; nothing when that is called off. */
  whereTo(suggested: string, signal: AbortSignal): Promise<string | null>;
  onProgress(progress: FinalCutProgress): void;
  /** Ends the film as well. */
  signal?: AbortSignal;
};

/** Renders a film of which there is one at a time; `ending` goes behind its name. */
export async function writeFilm<Answer extends Delivered>(
  studio: Machine,
  { folder: project, jobs }: Film,
  ending: string,
  { whereTo, onProgress, signal: theirs }: Door,
  render: (work: FilmWork) => Promise<Answer | Refusal>,
): Promise<Answer | Rendering | Cancelled> {
  const { ffmpeg: program } = studio;
  if (!program) return refuse('ffmpeg is not bundled in this build');
  return jobs.run(FILM_JOB, BUSY, async (job): Promise<Answer | Rendering | Cancelled> => {
    const signal = theirs ? AbortSignal.any([job.signal, theirs]) : job.signal;
    const answer = await answering<Answer | Rendering | Cancelled>(async () => {
      const stored = await loadProject(project).catch(() => null);
      const name = exportName(startInBytes(stored?.name || 'movie', 100));
      const outPath = await whereTo(join(project, `${name}${ending}.mp4`), signal);
      if (!outPath) return { ok: false, cancelled: true };
      const replaced = await writtenAt(outPath);
      await tryPlace(outPath);
      signal.throwIfAborted();
      const follow = (progress: FinalCutProgress): void => {
        const { step, total } = progress;
        if (step) job.tell({ current: step, total });
        onProgress(progress);
      };
      // Measuring a long film takes a while, in which nothing else is told.
      onProgress({ phase: 'normalize', pct: 0 });
      const answer = await withFilmWork(studio, { program, project, stored, outPath, replaced, signal, onProgress: follow }, render);
      if (answer.ok) job.tell({ notices: [answer.outPath, ...answer.notices] });
      if (answer.ok && answer.outPath === outPath) {
        await removeOldSubtitles(outPath, replaced, answer.subtitles?.srt ?? []).catch((error: unknown) => console.warn('[export]', messageOf(error)));
      }
      return answer;
    });
    return signal.aborted && !answer.ok ? { ...refuse(CANCELLED), cancelled: true } : answer;
  }, { what: 'film', stop: 'now' });
}
