import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { tryHdr } from '../ffmpeg/probes.ts';
import { lacksLetter, parseProgress } from '../ffmpeg/report.ts';
import { isOutOfSpace, runFfmpeg } from '../ffmpeg/run.ts';
import type { Picture, Piece, Source } from './layout.ts';
import { type Overlay, overlayWidth, pieceArgs } from './pictures.ts';
import { type Sound, type Stretch, stretchArgs } from './sound.ts';
import { stageStill } from './stills.ts';
import type { Film, Trouble, Work } from './types.ts';

/** A part of the film's picture on its way to a file of its own. */
export type Part = {
  piece: Piece;
  /** Those seen in this part, the lowest first. */
  overlays: readonly Overlay[];
  output: string;
  threads: number;
  onFrame(frame: number): void;
};

type Tell = (trouble: Trouble) => void;
type Size = Parameters<typeof stageStill>[2];

/** Renders a part; fails as well when FFmpeg was content, but there was no picture. */
async function pass(film: Film, { piece, overlays, output, threads, onFrame }: Part, { program, folder, signal }: Work, tell: Tell): Promise<void> {
  const { screen, joining, burn } = film;
  const staged: string[] = [];
  const stage = async <S extends Source>(source: S, size: Size): Promise<S> => {
    if (source.kind !== 'still') return source;
    const input = `${output}-${staged.length}.pam`;
    staged.push(input);
    // What can't be read here is left for FFmpeg to try.
    return stageStill(source.input, join(folder, input), size).then(() => ({ ...source, input }), () => source);
  };
  try {
    const { width, height } = screen;
    const shown = await Promise.all(
      piece.shown.map(async (one) => ({ ...one, source: await stage(one.source, { width, height, transparent: false }) })),
    );
    const above = await Promise.all(
      overlays.map((overlay) => stage(overlay, { width: overlayWidth(overlay, screen), transparent: true })),
    );
    let frames = 0;
    const onLine = (line: string): void => {
      const progress = parseProgress(line);
      if (progress) onFrame((frames = progress.frame));
      if (lacksLetter(line)) tell({ shotId: '', input: '', what: 'letters' });
    };
    const args = pieceArgs({ ...piece, shown }, { screen, joining, overlays: above, burn, threads, output });
    await runFfmpeg(program, args, { cwd: folder, signal, onLine });
    if (frames < piece.frames) throw new Error('A part of the film has no picture.');
  } finally {
    await Promise.all(staged.map((name) => rm(join(folder, name), { force: true })));
  }
}

/** The film as this copy of FFmpeg can colour it: not every copy knows what to do with the light of HDR clips. */
export async function inColours(film: Film, { program, folder, signal }: Work, tell: Tell): Promise<Film> {
  const clips = [...film.pictures, ...film.overlays].filter(({ isHdr }) => isHdr);
  if (!clips.length) return film;
  if (await works(tryHdr(program, { cwd: folder, signal }))) return film;
  signal.throwIfAborted();
  for (const clip of clips) tell({ ...clip, what: 'pale' });
  const plain = <S extends Source>(source: S): S => ({ ...source, isHdr: false });
  return { ...film, pictures: film.pictures.map(plain), overlays: film.overlays.map(plain) };
}

/** Whether something can be read, as its trial tells: one that fails for want of room tells nothing. */
const works = (trial: Promise<void>): Promise<boolean> =>
  trial.then(
    () => true,
    (error: unknown) => {
      if (isOutOfSpace(error)) throw error;
      return false;
    },
  );

/** What may stand in for a picture that can't be shown, the nearest to it first. */
function standIns(source: Picture): Picture[] {
  if (source.kind === 'black') return [];
  const black: Picture = { ...source, kind: 'black' };
  if (source.kind === 'still') return [black];
  return [{ ...source, kind: 'unsought' }, ...(source.still ? [{ ...source, kind: 'still' as const, input: source.still }] : []), black];
}

/** The same part with what can be shown; null when that was not the matter. */
async function mended(film: Film, part: Part, work: Work, tell: Tell): Promise<Part | null> {
  const canShow = (source: Picture, from: number): Promise<boolean> => {
    const test = { piece: { at: 0, frames: 1, shown: [{ source, from }] }, overlays: [], output: `test-${part.output}`, threads: 1 };
    return works(pass(film, { ...test, onFrame: () => undefined }, work, tell));
  };

  const shown: Piece['shown'] = [];
  for (const { source, from } of part.piece.shown) {
    let found = source;
    for (const candidate of [source, ...standIns(source)]) {
      found = candidate;
      if (await canShow(candidate, from)) break;
    }
    if (found !== source && (found.kind === 'still' || found.kind === 'black')) tell({ ...source, what: found.kind });
    shown.push({ source: found, from });
  }
  const overlays: Overlay[] = [];
  for (const overlay of part.overlays) {
    if (await canShow({ ...overlay, still: '' }, Math.max(0, part.piece.at - overlay.at))) overlays.push(overlay);
    else tell({ ...overlay, what: 'overlay' });
  }
  const isOther = overlays.length < part.overlays.length || shown.some(({ source }, i) => source !== part.piece.shown[i]!.source);
  return isOther ? { ...part, piece: { ...part.piece, shown }, overlays } : null;
}

/** Renders a part of the picture. What can't be read doesn't keep the film from being made, but is told. */
export async function renderPart(film: Film, part: Part, work: Work, tell: Tell): Promise<void> {
  try {
    await pass(film, part, work, tell);
  } catch (error) {
    work.signal.throwIfAborted();
    if (isOutOfSpace(error)) throw error;
    const other = await mended(film, part, work, tell);
    work.signal.throwIfAborted();
    if (!other) throw error;
    await pass(film, other, work, tell);
  }
}

/** Mixes a stretch of the sound, in the same manner. */
export async function mixStretch(stretch: Stretch, output: string, { program, folder, signal }: Work, tell: Tell): Promise<void> {
  const mix = (sounds: Sound[], to = output): Promise<void> =>
    runFfmpeg(program, stretchArgs({ ...stretch, sounds }, to), { cwd: folder, signal });
  try {
    await mix(stretch.sounds);
  } catch (error) {
    if (isOutOfSpace(error)) throw error;
    const heard: Sound[] = [];
    for (const sound of stretch.sounds) {
      signal.throwIfAborted();
      if (await works(mix([sound], `test-${output}`))) heard.push(sound);
      else tell({ ...sound, what: 'sound' });
    }
    signal.throwIfAborted();
    if (heard.length === stretch.sounds.length) throw error;
    await mix(heard);
  }
}
