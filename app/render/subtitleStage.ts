import { rm, stat, utimes, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { messageOf } from '../core/answers.ts';
import { withoutExtension } from '../core/fileNames.ts';
import { atomicWrite } from '../files/atomicWrite.ts';
import { ifThere } from '../files/ifThere.ts';
import { copyOf, newFile } from '../files/wholeFile.ts';
import { LANGS, ORIGINAL_LANG } from '../film/cutting/subtitleLanguages.ts';
import { runFfmpeg } from './ffmpeg/run.ts';
import { type Burn, subtitleForceStyle } from './film/pictures.ts';
import type { Work } from './film/types.ts';
import type { Cue } from './subtitles/cues.ts';
import { cuesToSrt, escapeForLibass } from './subtitles/srt.ts';
import type { SubtitleChoice, SubtitleSummary } from './types.ts';
import { langMetaFor, pickSubtitleLangs } from './videoStages.ts';

/** Answers a text for each cue, or nothing where it stays as it is; `onFailure` hears why. */
export type Translate = (cues: readonly Cue[], language: string, onFailure: (error: unknown) => void) => Promise<(string | null)[]>;

type Written = { language: string; iso3: string; srt: string; file: string };

export type Subtitles = {
  burn: Burn | null;
  tracks: Written[];
  notices: string[];
  /** Puts the files beside the finished film and tells what it carries. */
  deliver(outPath: string, tracks: number): Promise<SubtitleSummary | null>;
};

/** Where the subtitles of a film lie beside it. */
const subtitleFile = (film: string, language: string): string => join(dirname(film), `${withoutExtension(film)}.${language}.srt`);

/** When a film was written; nothing where there is none. */
export const writtenAt = async (film: string): Promise<number | undefined> => (await ifThere(stat(film)))?.mtime.getTime();

/** Whether a subtitle file was written along with the film of that time. Any other one may hold somebody's corrections. */
const isWrittenWith = async (path: string, filmTime: number | undefined): Promise<boolean> =>
  filmTime !== undefined && (await writtenAt(path)) === filmTime;

/** Removes what was written along with the film that lay there, but for the files that are `kept`: players would show it with the new one. */
export async function removeOldSubtitles(outPath: string, replaced: number | undefined, kept: readonly string[]): Promise<void> {
  for (const language of [ORIGINAL_LANG, ...Object.keys(LANGS)]) {
    const path = subtitleFile(outPath, language);
    if (!kept.includes(path) && (await isWrittenWith(path, replaced))) await rm(path, { force: true });
  }
}

/** Writes a subtitle file with exactly its film's time. What may be corrected makes room first, and its new name is answered. */
async function writeSubtitles(path: string, text: string, film: string, replaced: number | undefined): Promise<string | undefined> {
  const isTheirs = (await ifThere(stat(path))) !== undefined && !(await isWrittenWith(path, replaced));
  const kept = isTheirs ? await newFile(dirname(path), basename(path, '.srt'), '.srt', copyOf(path)) : undefined;
  await atomicWrite(path, text);
  const { atime, mtime } = await stat(film);
  // Where a drive refuses, the file will count as corrected, and be kept.
  await utimes(path, atime, mtime).catch((error: unknown) => console.warn('[subtitles]', messageOf(error)));
  return kept;
}

const NONE: Subtitles = { burn: null, tracks: [], notices: [], deliver: async () => null };

type Range = readonly [start: number, end: number];

/** Cues of a range as they come in the film that begins with it. */
const fromStartOf = ([start, end]: Range, cues: readonly Cue[]): Cue[] =>
  cues.map((cue) => ({ ...cue, start: Math.max(0, cue.start - start), end: Math.min(cue.end, end) - start }));

export const cannotBurn = (system: NodeJS.Platform): string =>
  `This copy of FFmpeg can’t draw subtitles, so the picture has none.${system === 'darwin' ? ' “brew install ffmpeg-full” brings one that can.' : ''}`;

/** Drawing letters needs fonts and a part of FFmpeg that not every copy has: better learnt before than after a long render. */
async function canBurn({ program, folder, signal }: Work, burn: Burn): Promise<boolean> {
  const filter = `subtitles=${burn.file}:force_style='${burn.style}'`;
  const args = ['-f', 'lavfi', '-i', 'color=s=64x64', '-vf', filter, '-frames:v', '1', '-f', 'null', '-'];
  return runFfmpeg(program, args, { cwd: folder, signal }).then(() => true, () => false);
}

/**
 * Makes the subtitles of a film before it is rendered, so that they become part of the picture in the same pass. The
 * cues are on the film's clock; of a film that is cut to a range, the files begin with it.
 */
export async function prepareSubtitles(
  choice: SubtitleChoice | null | undefined,
  allCues: readonly Cue[],
  work: Work & { translate: Translate; replaced: number | undefined },
  { range, softOriginal }: { range: Range | null; softOriginal: boolean },
): Promise<Subtitles> {
  const soft = pickSubtitleLangs(choice?.languages, LANGS).filter((language) => softOriginal || language !== ORIGINAL_LANG);
  const burned = pickSubtitleLangs([choice?.burn], LANGS)[0] ?? null;
  const needed = [...new Set([...soft, ...(burned ? [burned] : [])])];
  // Each line that is translated costs money.
  const cues = range ? allCues.filter(({ start, end }) => end > range[0] && start < range[1]) : allCues;
  if (!needed.length || !cues.length) return NONE;

  work.onProgress({ phase: 'subtitles', pct: 0 });
  const notices: string[] = [];
  const inLanguage = async (language: string): Promise<readonly Cue[]> => {
    const { name, original } = langMetaFor(language, LANGS)!;
    if (original) return cues;
    let why = '';
    const texts = await work.translate(cues, name, (error) => void (why ||= ` ${messageOf(error)}`));
    const left = cues.filter((_, i) => !texts[i]).length;
    if (left) notices.push(`${left < cues.length ? `${left} of ${cues.length}` : 'The'} subtitles in ${name} stayed untranslated.${why}`);
    return cues.map((cue, i) => ({ ...cue, text: texts[i] || cue.text }));
  };
  const written = await Promise.all(
    needed.map(async (language): Promise<Written & { cues: readonly Cue[] }> => {
      const translated = await inLanguage(language);
      const srt = cuesToSrt(range ? fromStartOf(range, translated) : translated);
      const file = `subtitles.${language}.srt`;
      await writeFile(join(work.folder, file), srt);
      return { language, iso3: langMetaFor(language, LANGS)!.iso3, srt, file, cues: translated };
    }),
  );
  work.signal.throwIfAborted();

  let burn: Burn | null = null;
  if (burned) {
    const escaped = written.find(({ language }) => language === burned)!.cues.map((cue) => ({
      ...cue,
      text: escapeForLibass(cue.text),
      speaker: escapeForLibass(cue.speaker),
    }));
    burn = { file: 'burn.srt', style: subtitleForceStyle() };
    await writeFile(join(work.folder, burn.file), cuesToSrt(escaped));
    if (!(await canBurn(work, burn))) {
      work.signal.throwIfAborted();
      notices.push(cannotBurn(process.platform));
      burn = null;
    }
  }

  const tracks = written.filter(({ language }) => soft.includes(language));
  return {
    burn,
    tracks,
    notices,
    async deliver(outPath, delivered) {
      const srt: string[] = [];
      for (const { language, srt: text } of written) {
        const path = subtitleFile(outPath, language);
        try {
          const kept = await writeSubtitles(path, text, outPath, work.replaced);
          if (kept) notices.push(`${basename(path)} was there and may hold corrections: it is called ${kept} now.`);
          srt.push(path);
        } catch (error) {
          notices.push(`The subtitle file could not be written. ${messageOf(error)}`);
        }
      }
      if (tracks.length > delivered) notices.push('The subtitles could not be made a part of the film; they lie beside it.');
      const languages = delivered ? tracks.map(({ language }) => language) : [];
      return burn || delivered ? { burned: burn && burned, tracks: delivered, languages, srt } : null;
    },
  };
}
