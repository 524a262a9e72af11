import type { Arrival, BatchResults } from '../../../../generation/types.ts';

/** What became of a batch. */

type Made = { shotId: string; code?: string; file?: string } & Pick<Arrival, 'letGo' | 'isUnmatched'>;

export type Report = Omit<BatchResults, 'success'> & {
  success: Made[];
  /** Shots whose turn never came. */
  skipped: string[];
};

/**
 * The user may have deleted shots, or brought them back, since the results were counted. What was made and is on no
 * card is named.
 */
export function reportOf(
  shotIds: readonly string[],
  { success, failed, leftOut, cancelled, endedBy }: BatchResults,
  has: (shotId: string, file: string) => boolean,
): Report {
  const reached = new Set([...success, ...failed, ...leftOut].map(({ shotId }) => shotId));
  const isHome = ({ shotId, file }: Made): boolean => file !== undefined && has(shotId, file);
  const homeless = success
    .filter((made) => !isHome(made))
    .map(({ shotId, code, file }) => ({ shotId, code, error: `The shot was deleted meanwhile. What was made for it is at ${file}.` }));
  return {
    success: [...success, ...failed].filter(isHome),
    failed: [...failed.filter((failure) => !isHome(failure)), ...homeless],
    leftOut,
    skipped: shotIds.filter((id) => !reached.has(id)),
    cancelled,
    endedBy,
  };
}
