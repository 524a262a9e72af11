import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { flush, replaceFile } from '../../files/wholeFile.ts';
import { A_ENC } from '../encoding.ts';
import { measureLoudness } from '../ffmpeg/probes.ts';
import { parseProgress, SILENT } from '../ffmpeg/report.ts';
import { type FfmpegOptions, runFfmpeg } from '../ffmpeg/run.ts';
import type { FinalCutProgress } from '../types.ts';
import { LOUDNESS, loudnormFilter } from '../videoStages.ts';
import { cutPieces, type Joining, layOut, lengthOf, type Picture, type Piece, type Source } from './layout.ts';
import { type Burn, type Overlay, overlayWidth, pieceArgs, type Screen } from './pictures.ts';
import { passesAtOnce, sideBySide } from './sideBySide.ts';
import { type Sound, cutStretches, type Stretch, stretchArgs } from './sound.ts';
import { stageStill } from './stills.ts';

/** Everything a film consists of, all of it on one clock. */
export type Film = {
  screen: Screen;
  pictures: readonly Picture[];
  joining: Joining;
  overlays: readonly Overlay[];
  sounds: readonly Sound[];
  /** The seconds of the film that are wanted; all of it without them. */
  range: readonly [start: number, end: number] | null;
  /** Brings the sound to the level that players expect. */
  normalize: boolean;
  burn: Burn | null;
  /** Subtitles that can be switched on, as files. */
  tracks: readonly { file: string; iso3: string }[];
};

export type Work = {
  program: string;
  /** Where everything lies until the film is whole; filters name the files in it by their bare names. */
  folder: string;
  signal: AbortSignal;
  onProgress(progress: FinalCutProgress): void;
};

/** What could not be shown or heard as planned, by shot. */
export type Trouble = { shotId: string; what: 'still' | 'black' | 'overlay' | 'sound' };

export type Rendered = { seconds: number; tracks: number; troubles: Trouble[] };

const PICTURES_DONE = 88;
const SOUND_MEASURED = 92;

/** What may stand in for a picture that can't be shown, the nearest to it first. */
function standIns(source: Picture): Picture[] {
  const black: Picture = { ...source, kind: 'black' };
  const still: Picture = { ...source, kind: 'still', input: source.still };
  if (source.kind === 'black') return [];
  if (source.kind === 'still') return [black];
  return [{ ...source, kind: 'end' }, ...(source.still ? [still] : []), black];
}

export async function renderFilm(film: Film, outPath: string, work: Work): Promise<Rendered> {
  const { screen, joining, overlays } = film;
  const { program, folder, onProgress } = work;
  const { fps } = screen;
  const placed = layOut(film.pictures, fps, joining.frames);
  const range = (film.range ?? [0, lengthOf(placed) / fps]).map((seconds) => Math.round(seconds * fps)) as [number, number];
  const pieces = cutPieces(placed, fps, joining.frames, range);
  const frames = pieces.reduce((sum, piece) => sum + piece.frames, 0);
  if (!frames) throw new Error('There is nothing to render.');
  const stretches = cutStretches(film.sounds, range[0] / fps, range[1] / fps);
  const places = passesAtOnce(screen);
  const threads = Math.max(1, Math.floor(places / pieces.length));
  const troubles = new Map<string, Trouble>();
  const tell = (trouble: Trouble): void => void troubles.set(`${trouble.what} ${trouble.shotId}`, trouble);

  let files = 0;
  /** Hands over a source as FFmpeg can open it; what was made for that is gone afterwards. */
  async function staging<T>(use: (stage: <S extends Source>(source: S, size: Parameters<typeof stageStill>[2]) => Promise<S>) => Promise<T>): Promise<T> {
    const made: string[] = [];
    try {
      return await use(async (source, size) => {
        if (source.kind !== 'still') return source;
        const name = `still-${files++}.pam`;
        made.push(name);
        const isStaged = await stageStill(source.input, join(folder, name), size).then(() => true, () => false);
        return isStaged ? { ...source, input: name } : source;
      });
    } finally {
      await Promise.all(made.map((name) => rm(join(folder, name), { force: true })));
    }
  }

  let finished = 0;
  let done = 0;
  const moved = new Map<Piece, number>();
  const report = (piece: Piece, frame: number): void => {
    done += frame - (moved.get(piece) ?? 0);
    moved.set(piece, frame);
    onProgress({ phase: 'normalize', step: finished, total: pieces.length + 1, pct: Math.floor((done / frames) * PICTURES_DONE) });
  };

  /** Fails as well when FFmpeg was content, but there was no picture. */
  async function pass(piece: Piece, above: readonly Overlay[], output: string, signal: AbortSignal, onFrame?: (frame: number) => void): Promise<void> {
    await staging(async (stage) => {
      const { width, height } = screen;
      const shown = await Promise.all(
        piece.shown.map(async (one) => ({ ...one, source: await stage(one.source, { width, height, transparent: false }) })),
      );
      const over = await Promise.all(
        above.map((overlay) => stage(overlay, { width: overlayWidth(overlay, screen), transparent: true })),
      );
      let frame = 0;
      const args = pieceArgs({ ...piece, shown }, { screen, joining, overlays: over, burn: film.burn, threads, output });
      const onLine = (line: string): void => {
        const progress = parseProgress(line);
        if (!progress) return;
        frame = progress.frame;
        onFrame?.(frame);
      };
      await runFfmpeg(program, args, { cwd: folder, signal, onLine });
      if (frame < piece.frames) throw new Error('A part of the film has no picture.');
    });
  }

  const canShow = (source: Picture, from: number, signal: AbortSignal): Promise<boolean> => {
    const test = `test-${files++}.mp4`;
    return pass({ at: 0, frames: 1, shown: [{ source, from }] }, [], test, signal).then(() => true, () => false);
  };

  async function firstShown(source: Picture, from: number, signal: AbortSignal): Promise<Picture> {
    for (const candidate of [source, ...standIns(source)]) {
      if (!(await canShow(candidate, from, signal))) continue;
      const what = candidate.kind;
      if (candidate !== source && (what === 'still' || what === 'black')) tell({ shotId: source.shotId, what });
      return candidate;
    }
    return source;
  }

  const seenIn = ({ at, frames: length }: Piece): Overlay[] =>
    overlays.filter((overlay) => overlay.at < at + length && overlay.at + overlay.frames > at);

  async function renderPiece(piece: Piece, output: string, signal: AbortSignal): Promise<void> {
    const above = seenIn(piece);
    const onFrame = (frame: number): void => report(piece, frame);
    try {
      await pass(piece, above, output, signal, onFrame);
    } catch (error) {
      signal.throwIfAborted();
      const shown = await Promise.all(
        piece.shown.map(async ({ source, from }) => ({ from, source: await firstShown(source, from, signal) })),
      );
      const visible: Overlay[] = [];
      for (const overlay of above) {
        if (await canShow({ ...overlay, shotId: '', still: '' }, Math.max(0, piece.at - overlay.at), signal)) visible.push(overlay);
        else tell({ shotId: overlay.shotId, what: 'overlay' });
      }
      const isMended = visible.length < above.length || shown.some(({ source }, i) => source !== piece.shown[i]!.source);
      if (!isMended) throw error;
      await pass({ ...piece, shown }, visible, output, signal, onFrame);
    }
    finished += 1;
    report(piece, piece.frames);
  }

  async function renderStretch(stretch: Stretch, output: string, signal: AbortSignal): Promise<void> {
    const mix = (sounds: Sound[], to: string): Promise<void> =>
      runFfmpeg(program, stretchArgs({ ...stretch, sounds }, to), { cwd: folder, signal });
    try {
      await mix(stretch.sounds, output);
    } catch (error) {
      signal.throwIfAborted();
      const heard: Sound[] = [];
      for (const sound of stretch.sounds) {
        const isHeard = await mix([sound], `test-${files++}.wav`).then(() => true, () => false);
        if (isHeard) heard.push(sound);
        else tell({ shotId: sound.shotId, what: 'sound' });
      }
      if (heard.length === stretch.sounds.length) throw error;
      await mix(heard, output);
    }
  }

  const named = (name: string, i: number, extension: string): string => `${name}-${String(i).padStart(4, '0')}.${extension}`;
  const pictureNames = pieces.map((_, i) => named('picture', i, 'mp4'));
  const soundNames = stretches.map((_, i) => named('sound', i, 'wav'));
  const passes = [
    ...pieces.map((piece, i) => ({ frames: piece.frames, run: (signal: AbortSignal) => renderPiece(piece, pictureNames[i]!, signal) })),
    ...stretches.map((stretch, i) => ({ frames: 0, run: (signal: AbortSignal) => renderStretch(stretch, soundNames[i]!, signal) })),
  ];
  // The longest first, so that no core works alone at the end.
  await sideBySide(passes.toSorted((a, b) => b.frames - a.frames).map(({ run }) => run), places, work.signal);

  /** Told how long each part is: the parts themselves only know it to the millisecond, which would add up. */
  const list = async (name: string, files: readonly string[], seconds: (i: number) => number): Promise<string[]> => {
    const lines = files.map((file, i) => `file '${file}'\nduration ${seconds(i).toFixed(6)}\n`);
    await writeFile(join(folder, name), lines.join(''));
    return ['-f', 'concat', '-safe', '0', '-i', name];
  };
  const pictures = await list('pictures.txt', pictureNames, (i) => pieces[i]!.frames / fps);
  const sound = await list('sounds.txt', soundNames, (i) => stretches[i]!.to - stretches[i]!.from);
  const options = { cwd: folder, signal: work.signal };

  /** What a pass through the whole film is told, so that it moves the bar from one share to another. */
  const telling = (progress: FinalCutProgress, from: number, to: number): FfmpegOptions => {
    onProgress({ ...progress, pct: from });
    return {
      ...options,
      onLine(line) {
        const told = parseProgress(line);
        const share = Math.min(1, (told?.seconds ?? 0) / (frames / fps));
        if (told) onProgress({ ...progress, pct: from + Math.floor(share * (to - from)) });
      },
    };
  };

  let level: string[] = [];
  if (film.normalize && film.sounds.length) {
    const measuring = telling({ phase: 'loudnorm' }, PICTURES_DONE, SOUND_MEASURED);
    const measured = await measureLoudness(program, sound, LOUDNESS, measuring).catch(() => null);
    work.signal.throwIfAborted();
    if (measured !== SILENT) level = ['-af', loudnormFilter(LOUDNESS, measured)];
  }

  const step = { step: pieces.length + 1, total: pieces.length + 1 };
  const joiningAll = telling({ phase: joining.type === 'cut' ? 'concat' : 'transition', ...step }, SOUND_MEASURED, 99);

  async function joinTo(path: string, tracks: Film['tracks'], filter: readonly string[]): Promise<void> {
    const subtitles = tracks.flatMap(({ file }) => ['-i', file]);
    const maps = tracks.flatMap(({ iso3 }, i) => ['-map', `${i + 2}:s:0`, `-metadata:s:s:${i}`, `language=${iso3}`]);
    const args = [
      '-y', ...pictures, ...sound, ...subtitles, '-map', '0:v:0', '-map', '1:a:0', ...maps, '-c:v', 'copy', ...filter, ...A_ENC,
      ...(tracks.length ? ['-c:s', 'mov_text'] : []), '-movflags', '+faststart', '-f', 'mp4', path,
    ];
    await runFfmpeg(program, args, joiningAll);
  }
  let { tracks } = film;
  await replaceFile(outPath, async (path) => {
    try {
      await joinTo(path, tracks, level);
    } catch (error) {
      work.signal.throwIfAborted();
      if (!tracks.length && !level.length) throw error;
      // A film without its extras is better than none.
      tracks = [];
      await joinTo(path, [], []);
    }
    await flush(path);
    work.signal.throwIfAborted();
  });
  return { seconds: frames / fps, tracks: tracks.length, troubles: [...troubles.values()] };
}
