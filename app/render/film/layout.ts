import type { Grade, Keyframe, RemapKey } from '../../project/records.ts';
import { round3 } from '../encoding.ts';

/** What fills a stretch of the picture. */
export type Source = {
  /** `freeze` holds the frame at `trimStart`. `unsought` is a clip read from its beginning, for one in which nothing can be found. */
  kind: 'clip' | 'still' | 'black' | 'freeze' | 'unsought';
  input: string;
  /** How long a clip is, in seconds. */
  length: number;
  /** A clip in the colours of high definition that does not say so. */
  isSilentlyHd: boolean;
  /** A clip with more light than a film holds. */
  isHdr?: boolean;
  /** Where it begins in a clip. */
  trimStart: number;
  speed: number;
  /** Seconds on the film's clock. */
  duration: number;
  opacityKeyframes: readonly Keyframe[];
  /** Of a clip in parts: how long the whole is, on whose clock the opacity lies, and what of it comes before this part. */
  whole?: { duration: number; before: number };
  grade: Grade | null;
};

export type Picture = Source & {
  /** Whose picture it is, for what the user is told. */
  shotId: string;
  /** Shown where the clip can't be. */
  still: string;
  /** The start on the editor's clock; the chain follows it over gaps too short to be filled. */
  startTime?: number;
};

export type Joining = { type: 'cut' | 'crossfade' | 'dipblack'; /** The frames that two pictures share. */ frames: number };

/** A picture on the film's clock, counted in frames. */
export type Placed<One = Picture> = { picture: One; at: number; frames: number };

/** A part of the film that is rendered by itself: one picture, or two that blend. */
export type Piece = {
  at: number;
  frames: number;
  shown: { source: Picture; /** The first frame of it that is seen. */ from: number }[];
};

/**
 * Lays pictures end to end. Their ends are rounded as they lie in the film, not each length by itself, so that a long
 * film stays in step with its sound.
 */
export function layOut<One extends Pick<Picture, 'duration' | 'startTime'>>(pictures: readonly One[], fps: number, shared = 0): Placed<One>[] {
  let cursor = 0;
  const starts = pictures.map(({ startTime = 0, duration }) => {
    const start = Math.max(cursor, startTime);
    cursor = start + duration;
    return start;
  });
  let at = 0;
  return pictures.map((picture, i) => {
    const end = Math.max(at + 1, Math.round((starts[i + 1] ?? cursor) * fps));
    const placed = { picture, at: at - i * shared, frames: end - at };
    at = end;
    return placed;
  });
}

export const lengthOf = (placed: readonly Placed[]): number => {
  const last = placed.at(-1);
  return last ? last.at + last.frames : 0;
};

/** Parts of this many seconds keep every core busy, also with a film of few shots. */
const LONGEST_PIECE = 30;

/** Cuts the film, or a range of its frames, into parts that can be rendered side by side. */
export function cutPieces(placed: readonly Placed[], fps: number, shared = 0, [first, end] = [0, lengthOf(placed)]): Piece[] {
  const most = Math.ceil(LONGEST_PIECE * fps);
  const pieces: Piece[] = [];
  const add = (at: number, until: number, pictures: Placed[]): void => {
    for (let next = Math.max(at, first); next < Math.min(until, end); next += most) {
      pieces.push({
        at: next,
        frames: Math.min(most, until - next, end - next),
        shown: pictures.map((one) => ({ source: one.picture, from: next - one.at })),
      });
    }
  };
  placed.forEach((one, i) => {
    const next = placed[i + 1];
    add(one.at + (i ? shared : 0), next ? next.at : one.at + one.frames, [one]);
    if (next) add(next.at, next.at + shared, [one, next]);
  });
  return pieces;
}

/**
 * A clip whose speed changes, as parts of one speed each: between two keys the source runs evenly, and where it would
 * stand or run backwards, a frame is held.
 */
export function remapped<Clip extends Source>(clip: Clip, keyframes: readonly RemapKey[], fps: number): Clip[] {
  const onGrid = (time: number): number => Math.round(Math.max(0, time) * fps) / fps;
  const halfFrame = 0.5 / fps;
  const keys = keyframes.map(({ t, s }) => ({ t: onGrid(t), s: onGrid(s) })).sort((a, b) => a.t - b.t);
  const [first, last] = [keys[0], keys.at(-1)];
  if (!first || !last || keys.length < 2) return [clip];
  if (first.t > halfFrame) keys.unshift({ t: 0, s: first.s });
  if (last.t < clip.duration - halfFrame) keys.push({ t: clip.duration, s: last.s });
  const parts = keys.slice(1).flatMap((to, i): Clip[] => {
    const from = keys[i]!;
    const duration = round3(to.t - from.t);
    if (duration <= halfFrame) return [];
    const run = to.s - from.s;
    const motion = run > halfFrame ? { kind: 'clip' as const, speed: run / duration } : { kind: 'freeze' as const, speed: 1 };
    const whole = { duration: clip.duration, before: from.t };
    return [{ ...clip, ...motion, duration, trimStart: round3(clip.trimStart + from.s), whole }];
  });
  return parts.length ? parts : [clip];
}
