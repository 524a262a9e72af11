import type { Clip } from '../model/clips.ts';

/** Which point of a time curve is being worked on. The first one is pinned, so another is meant. */

let chosen = { clipId: '', index: 1 };

export const choosePoint = (clipId: string, index: number): void => void (chosen = { clipId, index });

export const chosenPoint = ({ id, remapKeyframes }: Clip): number =>
  Math.min(remapKeyframes.length - 1, chosen.clipId === id ? Math.max(1, chosen.index) : 1);
