import { FPS } from './clips.ts';

const two = (value: number): string => String(value).padStart(2, '0');

/** "1:02" or, to the frame and as editors write it, "00:01:02:07". */
export function timecode(seconds: number, toFrame = true): string {
  const frames = Math.round(Math.max(0, seconds) * FPS);
  const whole = Math.floor(frames / FPS);
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  if (toFrame) return [hours, minutes, whole % 60, frames % FPS].map(two).join(':');
  return hours ? `${hours}:${two(minutes)}:${two(whole % 60)}` : `${minutes}:${two(whole % 60)}`;
}

/** A ruler has whole seconds, and between them the frames alone: "0:01", ":12". */
export function tickLabel(seconds: number): string {
  const frame = Math.round(seconds * FPS) % FPS;
  return frame ? `:${two(frame)}` : timecode(seconds, false);
}

const STEPS = [1 / FPS, 4 / FPS, 0.5, 1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 1800];
const SMALLEST_GAP = 72;

/** The time between two ticks of a ruler that can still be read. */
export const tickStep = (pixelsPerSecond: number): number => STEPS.find((step) => step * pixelsPerSecond >= SMALLEST_GAP) ?? 3600;

const SHORTEST_LANE = 30;

/**
 * How many seconds the lanes have room for. It grows by leaps: everything on them is placed in shares of it, and would
 * have to be placed anew.
 */
export const laneSeconds = (film: number): number => SHORTEST_LANE * 1.25 ** Math.max(0, Math.ceil(Math.log((film + 5) / SHORTEST_LANE) / Math.log(1.25)));
