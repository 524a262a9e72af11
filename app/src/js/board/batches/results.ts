import type { BatchResults } from '../../../../generation/types.ts';

/** What became of a batch. */

type Failure = BatchResults['failed'][number];

export type Report = BatchResults & {
  /** Shots whose turn never came. */
  skipped: string[];
};

/** What was made for a shot that the user has deleted meanwhile is on no card, so it is named. */
export function reportOf(shotIds: readonly string[], { success, failed, cancelled }: BatchResults, isThere: (shotId: string) => boolean): Report {
  const reached = new Set([...success, ...failed].map(({ shotId }) => shotId));
  const homeless = success
    .filter(({ shotId }) => !isThere(shotId))
    .map(({ shotId, code, file }) => ({ shotId, code, error: `The shot was deleted meanwhile. What was made for it is at ${file}.` }));
  return {
    success: success.filter(({ shotId }) => isThere(shotId)),
    failed: [...failed, ...homeless],
    skipped: shotIds.filter((id) => !reached.has(id)),
    cancelled,
  };
}

/** Shots that failed for one reason stand together, in the order of their first. */
export function failuresByReason(failed: readonly Failure[], reasonOf: (failure: Failure) => string) {
  const reasons = new Map<string, Failure[]>();
  for (const failure of failed) {
    const reason = reasonOf(failure);
    reasons.set(reason, [...(reasons.get(reason) ?? []), failure]);
  }
  return [...reasons].map(([error, shots]) => ({ error, shots }));
}
