import { readNumber } from '../core/values.ts';

/**
 * The timeline holds clips at times of their own, with gaps between them; a film is one chain without any. This is the
 * chain: what is wrong here moves everything after it out of step.
 */

/** Seconds: shorter gaps and overlaps come from rounding. */
export const LUECKE_MIN = 0.04;
export const UEBERLAPP_MIN = 0.011;
/** The longest piece of black: longer segments are not rendered at their length. */
export const STUECK_MAX = 600;

export const ms = (seconds: number): number => Math.round(seconds * 1000) / 1000;

/** What the chain needs to know of a segment. */
export type SpineItem = {
  kind: string;
  input?: string;
  duration: number;
  trimStart?: number;
  speed?: number;
  remapKeyframes?: readonly unknown[];
  muteClipAudio?: boolean;
};
export type SpineEntry<Item extends SpineItem> = { startTime?: number | null; item?: Item };
export type BlackPiece = { kind: 'black'; duration: number };
/** A clip's own sound, at its time on the editor's clock and its place in the chain. */
export type ClipAudioEntry = { input: string; place: number; absStart: number; duration: number; trimStart: number; speed: number };

export type Spine<Item extends SpineItem> = {
  items: (Item | BlackPiece)[];
  filmLen: number;
  totalDur: number;
  /** The film is more than a run of clips: crossfades would move all that follows. */
  hasGaps: boolean;
  clipAudio: ClipAudioEntry[];
};

export function schwarzStuecke(seconds: number): BlackPiece[] {
  const pieces: BlackPiece[] = [];
  for (let rest = ms(seconds); rest > LUECKE_MIN; ) {
    const duration = Math.min(rest, STUECK_MAX);
    pieces.push({ kind: 'black', duration });
    rest = ms(rest - duration);
  }
  return pieces;
}

const numberOr0 = (value: unknown): number => readNumber(value) || 0;

/** When the last of these ends. */
export const lastEnd = (list: readonly { startTime?: number | null; duration?: number }[] = []): number =>
  list.reduce((latest, { startTime, duration }) => Math.max(latest, numberOr0(startTime) + numberOr0(duration)), 0);

/** A clip whose speed changes on the way stays silent. */
function ownSound({ kind, input = '', duration, trimStart = 0, speed = 1, remapKeyframes = [], muteClipAudio }: SpineItem, place: number, absStart: number): ClipAudioEntry[] {
  const isHeard = kind === 'clip' && !muteClipAudio && remapKeyframes.length < 2;
  return isHeard ? [{ input, place, absStart, duration, trimStart, speed }] : [];
}

export function buildSpine<Item extends SpineItem>(real: readonly SpineEntry<Item>[], overlayEnd = 0, audioEnd = 0): Spine<Item> {
  // One clip without a place leaves none of them any.
  const isPlaced = real.every(({ startTime }) => startTime != null);
  const entries = isPlaced ? real.toSorted((a, b) => a.startTime! - b.startTime!) : real;
  const items: (Item | BlackPiece)[] = [];
  const clipAudio: ClipAudioEntry[] = [];
  let hasGaps = false;
  let end = 0;
  for (const { startTime, item } of entries) {
    if (!item) continue;
    const start = isPlaced ? startTime! : end;
    if (start > end + LUECKE_MIN) items.push(...schwarzStuecke(start - end));
    hasGaps ||= start > end + LUECKE_MIN || start < end - UEBERLAPP_MIN;
    clipAudio.push(...ownSound(item, items.length, start));
    items.push(item);
    end = Math.max(end, start) + item.duration;
  }
  const filmLen = Math.max(end, numberOr0(overlayEnd), numberOr0(audioEnd));
  if (filmLen > end + LUECKE_MIN) {
    items.push(...schwarzStuecke(filmLen - end));
    hasGaps = true;
  }
  return { items, filmLen, totalDur: Math.max(0.1, ms(filmLen)), hasGaps, clipAudio };
}
