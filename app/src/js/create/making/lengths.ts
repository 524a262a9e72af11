import type { VideoModelEntry } from '../../../../providers/types.ts';

/** 0 stands for each shot's own length. */
export function durLabel(model: Pick<VideoModelEntry, 'durations'> | undefined, length: number): string {
  if (!model?.durations?.length) return 'MODELLVORGABE';
  return length ? `${length} SEK` : 'JE SHOT';
}
