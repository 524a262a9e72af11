import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { messageOf } from '../core/answers.ts';
import { asText } from '../core/values.ts';
import { ensureFolder } from '../files/wholeFile.ts';
import { DEFAULT_KEY } from '../film/cutting/cutTemplates.ts';
import { filmOrder, type FilmOrderEntry } from '../project/film-order.ts';
import type { Film } from '../project/films.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Grade } from '../project/records.ts';
import { pickCutEntries, type CutRequest } from '../project/shotSlots/index.ts';
import type { Machine } from '../studio.ts';
import { cutFilm, NOTHING_FOUND } from './cutFilm.ts';
import { cutItem, isSeen } from './cutItems.ts';
import { FILM_JOB, writeFilm } from './filmJob.ts';
import type { FinalCutAnswer, FinalCutProgress } from './types.ts';
import { ORIGINAL_LANG } from './videoStages.ts';

/** The film for whoever asks in words: what is to be cut, and how. It lands in the film's own folder. */

const EXPORTS = 'export';

const partOfName = (text: string): string => text.replace(/[^\p{L}\p{N}_-]+/gu, '_').replace(/^_+|_+$/g, '');

const CODES_LENGTH = 40;

/** What a cut of some shots is called by: their codes, and a mark of its own where those could mean another cut as well. */
function selectionName(picked: readonly FilmOrderEntry[], all: readonly FilmOrderEntry[], scope: string): string {
  const codes = partOfName(picked.map(({ shot }) => asText(shot.code)).join('-'));
  const own = new Set(picked.map(({ shot }) => shot.code));
  const isClear = codes !== '' && codes.length <= CODES_LENGTH && all.filter(({ shot }) => own.has(shot.code)).length === picked.length;
  const mark = createHash('sha256').update(picked.map(({ shot }) => shot.id).join()).digest('hex').slice(0, 8);
  return `${codes.slice(0, CODES_LENGTH) || partOfName(scope).slice(0, 30)}${isClear ? '' : `_${mark}`}`;
}

export type ExportWish = CutRequest & {
  /** The shots that the user has marked. */
  selection?: readonly string[];
  resolution: string;
  /** A key of the cut templates; without it, the film's own. */
  cutTemplate?: string;
  /** Burns what is spoken into the picture. */
  hasSubtitles?: boolean;
  /** Hard cuts, the film's sound as it is, and colours without tables. */
  isPlain?: boolean;
  /** In place of the film's name and of what is cut. */
  fileName?: string;
};

const inNumbers = (grade?: Partial<Grade> | null): Partial<Grade> | null => (grade ? { ...grade, lut: '', match: undefined } : null);

type Cut = Extract<FinalCutAnswer, { ok: true }>;
export type ExportedFilm = Pick<Cut, 'outPath' | 'subtitles' | 'notices' | 'stats'> & {
  /** What was cut, in words. */
  scope: string;
  cutKey: string;
  /** Named shots that are not in the film. */
  missing: string[];
  error?: undefined;
};

const NOTHING_TO_SHOW = 'No shots have a clip or a still yet — generate images (and ideally clips) before exporting.';

export async function exportFilm(
  machine: Machine,
  film: Film,
  { selection = [], resolution, cutTemplate, hasSubtitles = false, isPlain = false, fileName, ...request }: ExportWish,
  onProgress: (progress: FinalCutProgress | { shots: number }) => void,
  signal?: AbortSignal,
): Promise<ExportedFilm | { error: string }> {
  const { folder } = film;
  if (!machine.ffmpeg) return { error: 'ffmpeg is not bundled in this build — cannot render the film.' };
  if (film.jobs.isRunning(FILM_JOB)) return { error: 'A render/export is already running — wait for it to finish.' };
  const project = await loadProject(folder).catch((error: unknown) => ({ error: messageOf(error) }));
  if ('error' in project) return { error: `Could not load the project: ${project.error}` };

  const all = filmOrder(project.acts, { keep: isSeen });
  const pick = pickCutEntries(all, request, selection);
  if (pick.error !== undefined) return { error: pick.error };
  const { entries, scope, missing = [] } = pick;
  const cutKey = cutTemplate || project.cutGenre || DEFAULT_KEY;
  const name = fileName || [
    partOfName(project.name) || 'movie',
    ...(entries.length < all.length ? [selectionName(entries, all, scope)] : []),
    ...(cutKey === DEFAULT_KEY ? [] : [partOfName(cutKey)]),
  ].join('_');

  onProgress({ shots: entries.length });
  const answer = await writeFilm(
    machine,
    film,
    '',
    { whereTo: async () => join(await ensureFolder(join(folder, EXPORTS)), `${name}.mp4`), onProgress, signal },
    cutFilm({
      items: entries.map(cutItem).map((item) => (isPlain ? { ...item, grade: inNumbers(item.grade) } : item)),
      resolution,
      fps: 24,
      colorGrade: (isPlain ? inNumbers(project.grade) : project.grade) ?? null,
      ...(isPlain && { hardCuts: true, loudnorm: false }),
      cutTemplate: cutKey,
      voiceOver: { enabled: true },
      subtitles: hasSubtitles ? { languages: [], burn: ORIGINAL_LANG } : null,
    }),
  );
  if (!answer.ok) return { error: answer.error === NOTHING_FOUND ? NOTHING_TO_SHOW : `Export failed: ${answer.error ?? 'unknown'}` };
  const { outPath, subtitles, notices, stats } = answer;
  return { outPath, subtitles, notices, stats, scope, cutKey, missing };
}
