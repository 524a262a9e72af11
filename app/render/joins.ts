import type { Keyframe } from '../project/records.ts';
import type { Joining } from './film/layout.ts';
import type { TimelineExportRequest } from './types.ts';

/** How the pictures of a film are joined. What plays a film before it is rendered goes by the same rules. */

/** More than that many joins of one kind would make a film of transitions. */
export const MOST_TRANSITIONED = 50;

type Chain = { hasGaps: boolean; items: readonly { duration: number; remapKeyframes?: readonly unknown[] }[] };

/** Gaps and changing speeds leave no place for transitions, which shorten the film. */
export function joiningOf({ items, hasGaps }: Chain, wish: TimelineExportRequest['transition'], fps: number): Joining {
  const isPossible = !hasGaps && items.length > 1 && items.length <= MOST_TRANSITIONED && !items.some(({ remapKeyframes = [] }) => remapKeyframes.length > 1);
  if (!wish || wish.type === 'cut' || !(wish.duration > 0) || !isPossible) return { type: 'cut', frames: 0 };
  const shortest = Math.min(...items.map(({ duration }) => duration));
  const seconds = Math.min(wish.duration, shortest / 2 - 0.05);
  return seconds > 0.05 ? { type: wish.type, frames: Math.max(1, Math.floor(seconds * fps)) } : { type: 'cut', frames: 0 };
}

/**
 * Tells when a moment of the timeline comes in the film: each join before it, where two pictures share some seconds, brings
 * it nearer. Pictures change on whole frames, so what begins with one counts by its frame.
 */
export const filmClock = (joins: readonly number[], shared: number, fps: number): ((time: number) => number) => {
  const frameOf = (time: number): number => Math.round(time * fps);
  return (time) => Math.max(0, time - shared * joins.filter((join) => frameOf(join) <= frameOf(time)).length);
};

/** Sounds of a shot cross over with those of its neighbours while the pictures do. */
export function crossing(i: number, count: number, duration: number, shared: number): Keyframe[] {
  if (!shared) return [];
  return [
    ...(i > 0 ? [{ time: 0, value: 0 }] : []),
    { time: i > 0 ? shared : 0, value: 1 },
    { time: i < count - 1 ? duration - shared : duration, value: 1 },
    ...(i < count - 1 ? [{ time: duration, value: 0 }] : []),
  ];
}
