import type { VideoModelEntry } from '../../../../providers/types.ts';

type Lengths = Pick<VideoModelEntry, 'durations'> | undefined;

/** The length a model makes that comes closest to the wish; of two equally close ones, the one it names first. */
export function snapDur(model: Lengths, wish: number): number | undefined {
  const steps = model?.durations ?? [];
  if (!steps.length) return wish || undefined;
  return steps.reduce((best, step) => (Math.abs(step - wish) < Math.abs(best - wish) ? step : best));
}

/** In a batch, 0 stands for each shot's own length. */
export function durLabel(model: Lengths, length: number): string {
  if (!model?.durations?.length) return 'MODELLVORGABE';
  return length ? `${snapDur(model, length)} SEK` : 'JE SHOT';
}
