import type { Project, Shot } from '../../project/records.ts';
import { lineSeconds } from './cutTemplates.ts';

/** Of a model of clips, the lengths in seconds that it can make. */
type Lengths = { readonly durations?: readonly number[] | null; readonly defaultDuration?: number | null };

/** The shortest length of a model that a shot and its spoken line fit into as its film is cut: the cut trims, it can't add. */
export function clipLengthFor(
  { durations, defaultDuration }: Lengths,
  { duration, vo }: Pick<Shot, 'duration' | 'vo'>,
  { cutGenre }: Pick<Project, 'cutGenre'>,
): number | undefined {
  const lengths = (durations ?? []).toSorted((a, b) => a - b);
  const need = Math.max(duration || defaultDuration || lengths[0] || 0, lineSeconds({ vo }, cutGenre));
  return lengths.find((length) => length >= need - 0.01) ?? lengths.at(-1);
}
