import { resolve } from 'node:path';
import { lastPathPart } from '../core/fileNames.ts';
import { limited } from '../core/limited.ts';
import { fileSize } from '../files/exists.ts';
import { inTemporaryFolder } from '../files/temporaryFolder.ts';
import { shotPlaces } from '../project/boardOrder.ts';
import type { LoadedProject } from '../project/records.ts';
import { loadApiKey } from '../settings/keyVault.ts';
import type { Machine } from '../studio.ts';
import { type Probed, probeMedia } from './ffmpeg/probes.ts';
import type { Trouble, Work } from './film/types.ts';
import { type GradeDesk, gradeDesk } from './luts.ts';
import type { Translate } from './subtitleStage.ts';
import { translateSubtitleCues } from './subtitles/translate.ts';

/** What the rendering of one film works with. */
export type FilmWork = Work & {
  outPath: string;
  /** When the film was written that lies there so far. */
  replaced: number | undefined;
  /** The film's folder, and the film as stored; none when it can't be read. */
  project: string;
  stored: LoadedProject | null;
  grades: GradeDesk;
  /** Tells what a file holds; it looks only once. */
  probe(path: string): Promise<Probed>;
  translate: Translate;
};

/** Probes many files, each once, a few at a time. */
export function probing(program: string, signal?: AbortSignal): (path: string) => Promise<Probed> {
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

/** The whole path of a file that a page names, or nothing when it isn't there. What is no media is refused, and told, where it is opened. */
export async function fileThere(project: string, path?: string, smallest = 1): Promise<string> {
  const whole = path ? resolve(project, path) : '';
  const size = whole ? await fileSize(whole) : null;
  return size !== null && size >= smallest ? whole : '';
}

/** Renders a film in a folder that is gone afterwards, wherever the film itself is to lie. */
export async function withFilmWork<Answer>(
  studio: Machine,
  film: Pick<FilmWork, 'program' | 'project' | 'stored' | 'outPath' | 'replaced' | 'signal' | 'onProgress'>,
  render: (work: FilmWork) => Promise<Answer>,
): Promise<Answer> {
  const { program, project, signal } = film;
  const apiKey = loadApiKey(studio);
  return inTemporaryFolder(studio.platform.folders.temp, 'zemro-cut-', (folder) =>
    render({
      ...film,
      folder,
      translate: (cues, language, onFailure) => translateSubtitleCues(studio.web, apiKey, cues, language, { signal, onFailure }),
      probe: probing(program, signal),
      grades: gradeDesk(studio, project, folder),
    }),
  );
}

const TROUBLES: Record<Trouble['what'], (source: string, file: string) => string> = {
  still: (source) => `The clip ${source} can’t be read; the film shows its still instead.`,
  black: (source) => `The picture ${source} can’t be shown; the film stays black there.`,
  gone: (source) => `Neither a clip nor a still ${source} was found; the film goes on without it.`,
  pale: (source) => `The clip ${source} looks pale, since this copy of FFmpeg can’t turn its HDR colours into those of a film.`,
  overlay: (source) => `The overlay ${source} can’t be read and was left out.`,
  sound: (source) => `A sound ${source} can’t be read and was left out.`,
  level: () => 'The sound could not be brought to the level that players expect; it is as loud as it was.',
  letters: () => 'No font on this computer has all letters of the subtitles, so some are missing in the picture or shown as boxes.',
  open: (_, file) => `The earlier film is open in another program and stays as it is; the new one is called “${file}”.`,
};

/** What went otherwise than planned, with each shot by the name its maker knows. */
export function troubleNotices(troubles: readonly Trouble[], project: LoadedProject | null): string[] {
  const codes = new Map(project && shotPlaces(project).map(({ shot }) => [shot.id, shot.code]));
  const sentences = troubles.map(({ shotId, input, what }) => {
    const code = codes.get(shotId);
    const file = lastPathPart(input);
    return TROUBLES[what](code ? `of shot ${code}` : `from “${file}”`, file);
  });
  return [...new Set(sentences)].sort();
}
