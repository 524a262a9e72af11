import type { Shot } from '../../project/records.ts';

/** Of a model of clips, the lengths in seconds that it can make. */
type Lengths = { readonly durations?: readonly number[] | null; readonly defaultDuration?: number | null };

/** What a clip has to be long enough for: its shot, and the seconds that the spoken line needs as the film is cut. */
export type Timed = Pick<Shot, 'duration'> & { line: number };

/** The shortest length of a model that a shot and its line fit into: the cut trims, it can't add. */
export function clipLengthFor({ durations, defaultDuration }: Lengths, { duration, line }: Timed): number | undefined {
  const lengths = (durations ?? []).toSorted((a, b) => a - b);
  const need = Math.max(duration || defaultDuration || lengths[0] || 0, line);
  return lengths.find((length) => length >= need - 0.01) ?? lengths.at(-1);
}
