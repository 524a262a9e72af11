import type { RemapKey } from '../../../../../project/records.ts';
import { curveAt, isRemapped, onFrame, type Clip } from './clips.ts';

/** Curves that say when a clip shows which second of its source. The first point is the clip's beginning and stays there. */

const STEP = 1 / 24;
const MOST_POINTS = 100;
const LATEST_SOURCE = 3600;

const withCurve = (clip: Clip, remapKeyframes: RemapKey[]): Clip => ({ ...clip, remapKeyframes });

/** Begins with what the clip shows anyway. */
export const startRemap = (clip: Clip): Clip =>
  isRemapped(clip) ? clip : withCurve(clip, [{ t: 0, s: 0 }, { t: clip.duration, s: onFrame(clip.duration * clip.speed) }]);

export const endRemap = (clip: Clip): Clip => withCurve(clip, []);

export function addPoint(clip: Clip, time: number): Clip {
  const t = onFrame(time);
  const { remapKeyframes: curve } = clip;
  const isTaken = curve.some((point) => Math.abs(point.t - t) < STEP / 2);
  if (isTaken || t <= 0 || t > clip.duration || curve.length >= MOST_POINTS) return clip;
  return withCurve(clip, [...curve, { t, s: curveAt(curve, t) }].sort((a, b) => a.t - b.t));
}

/** A point stays between its neighbours. */
export function movePoint(clip: Clip, index: number, time: number): Clip {
  const { remapKeyframes: curve } = clip;
  const [before, after] = [curve[index - 1], curve[index + 1]];
  if (!before) return clip;
  const t = Math.max(before.t + STEP, Math.min((after?.t ?? clip.duration + STEP) - STEP, onFrame(time)));
  return withCurve(clip, curve.with(index, { t, s: curve[index]!.s }));
}

export const showInPoint = (clip: Clip, index: number, source: number): Clip =>
  index ? withCurve(clip, clip.remapKeyframes.with(index, { t: clip.remapKeyframes[index]!.t, s: Math.min(LATEST_SOURCE, Math.max(0, onFrame(source))) })) : clip;

export const removePoint = (clip: Clip, index: number): Clip =>
  index && clip.remapKeyframes.length > 2 ? withCurve(clip, clip.remapKeyframes.toSpliced(index, 1)) : clip;

/** How fast the source runs from each point on; 0 where a frame is held. */
export const speeds = (curve: readonly RemapKey[]): number[] =>
  curve.map(({ t, s }, index) => {
    const next = curve[index + 1];
    return next ? Math.max(0, next.s - s) / Math.max(STEP, next.t - t) : 0;
  });
