import type { VideoModelEntry } from '../../../../providers/types.ts';

/** What a dialog offers of the models that make clips, and what it suggests. */

type Catalogue = readonly VideoModelEntry[];
export type Mode = VideoModelEntry['mode'];

const MODES: readonly Mode[] = ['t2v', 'i2v', 'ref2v'];

export const modesOf = (models: Catalogue): Mode[] => MODES.filter((mode) => models.some((model) => model.mode === mode));

/** The cheapest first. */
export const modelsFor = (models: Catalogue, mode: string): VideoModelEntry[] =>
  models.filter((model) => model.mode === mode).sort((a, b) => a.cost - b.cost);

/** A catalogue begins with the models that are good for most. */
export const suggestedFor = (models: Catalogue, mode: string): VideoModelEntry | undefined => models.find((model) => model.mode === mode);

/** A still that is there is set in motion, for one shot as for many; a clip from references only shows what is in it. */
export function suggestedMode(models: Catalogue, hasStill: boolean): Mode {
  const modes = modesOf(models);
  const wanted = hasStill ? 'i2v' : 't2v';
  return modes.includes(wanted) ? wanted : modes[0]!;
}
