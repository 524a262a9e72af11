import { createHash } from 'node:crypto';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { CANCELLED, messageOf } from '../core/answers.ts';
import { freeName, startInBytes } from '../core/fileNames.ts';
import { asText } from '../core/values.ts';
import { isReallyWithin } from '../files/isWithin.ts';
import { ensureFolder } from '../files/wholeFile.ts';
import { DEFAULT_KEY, listCutTemplates } from '../film/cutting/cutTemplates.ts';
import { ORIGINAL_LANG } from '../film/cutting/subtitleLanguages.ts';
import { EXPORT_SIZES, FINALCUT_RES, frameOf, scaledFrame, sizeCalled, USUAL_EXPORT } from '../film/shape.ts';
import { filmOrder, type FilmOrderEntry, isBackgrounds } from '../project/film-order.ts';
import type { Film } from '../project/films.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Grade } from '../project/records.ts';
import { pickCutEntries, type CutRequest } from '../project/shotSlots/index.ts';
import { readSetting } from '../settings/settings.ts';
import type { Machine } from '../studio.ts';
import { cutFilm, NOTHING_FOUND } from './cutFilm.ts';
import { cutItem, hasOwnCut, isSeen } from './cutItems.ts';
import { FILM_JOB, writeFilm } from './filmJob.ts';
import { cutStyleOf, STYLE_GONE } from './learnedStyles.ts';
import type { FinalCutAnswer, FinalCutProgress } from './types.ts';

/** The film for whoever asks in words: what is to be cut, and how. It lands in the film's own folder. */

const EXPORTS = 'export';

/** In bytes. With its ending and those of its subtitles, the longest name fits any disk. */
const LONGEST = Object.freeze({ title: 100, codes: 40, scope: 30, cut: 30 });

const partOfName = (text: string, most: number): string =>
  startInBytes(text, most).replace(/[^\p{L}\p{N}_-]+/gu, '_').replace(/^_+|_+$/g, '');

/** What a cut of some shots is called by: their codes, and a mark of its own where those could mean another cut as well. */
function selectionName(picked: readonly FilmOrderEntry[], all: readonly FilmOrderEntry[], scope: string): string {
  const codeOf = ({ shot }: FilmOrderEntry): string => asText(shot.code).toLowerCase();
  const written = picked.map(({ shot }) => asText(shot.code)).join('-');
  const codes = partOfName(written, LONGEST.codes);
  const own = new Set(picked.map(codeOf));
  const isClear = codes === written && ![...own].some((code) => !code || code.includes('-')) && all.filter((entry) => own.has(codeOf(entry))).length === picked.length;
  const mark = createHash('sha256').update(picked.map(({ shot }) => shot.id).join()).digest('hex').slice(0, 8);
  return `${codes || partOfName(scope, LONGEST.scope)}${isClear ? '' : `_${mark}`}`;
}

/**
 * Where the film goes. A second export takes the place of the first, but only within the film: `export` may lead to a
 * folder where somebody keeps other videos.
 */
async function placeFor(folder: string, name: string): Promise<string> {
  const exports = await ensureFolder(join(folder, EXPORTS));
  if (await isReallyWithin(folder, exports)) return join(exports, `${name}.mp4`);
  const there = (await readdir(exports)).map((file) => file.toLowerCase());
  const isTaken = (base: string): boolean =>
    there.some((file) => file === `${base}.mp4`.toLowerCase() || (file.startsWith(`${base}.`.toLowerCase()) && file.endsWith('.srt')));
  return join(exports, `${freeName(isTaken, name)}.mp4`);
}

export type ExportWish = CutRequest & {
  /** The shots that the user has marked. */
  selection?: readonly string[];
  /** The name of a size: the film's shape in that height, or width where it is upright. */
  resolution?: string;
  /** A key of the cut styles; without it, the film's own. */
  cutTemplate?: string;
  /** Burns what is spoken into the picture. */
  hasSubtitles?: boolean;
  /** Hard cuts, the film's sound as it is, and colours without tables. */
  isPlain?: boolean;
  /** The file's whole name. */
  fileName?: string;
  /** In place of the film's name and of its cut style. */
  filmName?: string;
};

const inNumbers = (grade?: Partial<Grade> | null): Partial<Grade> | null => (grade ? { ...grade, lut: '', match: undefined } : null);

type Cut = Extract<FinalCutAnswer, { ok: true }>;
export type ExportedFilm = Pick<Cut, 'outPath' | 'subtitles' | 'notices' | 'stats'> & {
  /** What was cut, in words. */
  scope: string;
  /** The name of its cut style. */
  cut: string;
  width: number;
  height: number;
  /** Named shots that are not in the film. */
  missing: string[];
  error?: undefined;
};

const OTHER_CUT =
  'This film has an edit of its own on the timeline, and this export is not it: it shows the shots in the order of the storyboard, without that edit and ' +
  'its music. The edit is exported on the board, under “Editing”.';
const NOTHING_TO_SHOW = 'No shots have a clip or a still yet — generate images (and ideally clips) before exporting.';

export async function exportFilm(
  machine: Machine,
  film: Film,
  { selection = [], resolution, cutTemplate, hasSubtitles = false, isPlain = false, fileName, filmName, ...request }: ExportWish,
  onProgress: (progress: FinalCutProgress | { shots: number }) => void,
  signal?: AbortSignal,
): Promise<ExportedFilm | { error: string }> {
  const { folder } = film;
  if (!machine.ffmpeg) return { error: 'ffmpeg is not bundled in this build — cannot render the film.' };
  if (film.jobs.isRunning(FILM_JOB)) return { error: 'A render/export is already running — wait for it to finish.' };
  const project = await loadProject(folder).catch((error: unknown) => ({ error: messageOf(error) }));
  if ('error' in project) return { error: `Could not load the project: ${project.error}` };

  const all = filmOrder(project.acts, { keep: isSeen });
  if (!all.length) return { error: NOTHING_TO_SHOW };
  const pick = pickCutEntries(all, request, selection, project.acts);
  if (pick.error !== undefined) return { error: pick.error };
  const { entries, scope, missing = [] } = pick;
  // Whoever names shots hears of each that is missing anyway.
  const empty = pick.missing ? undefined : pickCutEntries(filmOrder(project.acts, { keep: (shot) => !isSeen(shot) }), request, selection, project.acts);
  const leftOut = empty?.error === undefined ? (empty?.entries ?? []) : [];
  const style = cutStyleOf(machine.userData, cutTemplate || project.cutGenre);
  if (style.isGone && cutTemplate) {
    return { error: `There is no cut template "${cutTemplate}". Available: ${listCutTemplates().map(({ key }) => key).join(', ')}.` };
  }
  const sizeName = sizeCalled(EXPORT_SIZES, resolution || USUAL_EXPORT);
  if (!sizeName) return { error: `There is no export size "${resolution}". Available: ${EXPORT_SIZES.join(', ')}.` };
  const idsOf = (list: readonly FilmOrderEntry[]): string => list.map(({ shot }) => shot.id).join();
  const isWhole = idsOf(entries) === idsOf(all.filter(({ layer }) => !isBackgrounds(layer)));
  const name = fileName || [
    filmName || partOfName(project.name, LONGEST.title) || 'movie',
    ...(isWhole ? [] : [selectionName(entries, all, scope)]),
    ...(filmName || style.key === DEFAULT_KEY ? [] : [partOfName(style.name, LONGEST.cut)]),
  ].join('_');
  const size = scaledFrame(frameOf(project, readSetting(machine, 'defaultImageSize')), FINALCUT_RES[sizeName][1]);

  onProgress({ shots: entries.length });
  const answer = await writeFilm(
    machine,
    film,
    '',
    { whereTo: () => placeFor(folder, name), onProgress, signal },
    cutFilm({
      items: [...entries, ...leftOut].map(cutItem).map((item) => (isPlain ? { ...item, grade: inNumbers(item.grade) } : item)),
      ...size,
      fps: 24,
      colorGrade: (isPlain ? inNumbers(project.grade) : project.grade) ?? null,
      ...(isPlain && { hardCuts: true, loudnorm: false }),
      cutTemplate: style.template,
      voiceOver: { enabled: true },
      subtitles: hasSubtitles ? { languages: [], burn: ORIGINAL_LANG } : null,
    }),
  );
  if (!answer.ok && answer.error === CANCELLED) return { error: CANCELLED };
  if (!answer.ok) return { error: answer.error === NOTHING_FOUND ? NOTHING_TO_SHOW : `Export failed: ${answer.error ?? 'unknown'}` };
  const { outPath, subtitles, stats } = answer;
  const notices = [...(hasOwnCut(project.timeline) ? [OTHER_CUT] : []), ...(style.isGone ? [STYLE_GONE] : []), ...answer.notices];
  return { outPath, subtitles, notices, stats, scope, cut: style.name, ...size, missing };
}
