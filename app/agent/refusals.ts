import { withoutNames } from '../core/answers.ts';

/** Pictures that a service declines for what they show: it will again, however often it is asked and paid. */

const MONEY = /insufficient|balance|payment|quota|credit|402|top.?up/i;
const REFUSED =
  /(?<!ECONN|connection )refus|moderat|content[ _-]?polic|safety|flagged|not allowed|disallow|violat|inappropriate|nsfw|sensitive|rejected by/i;

/** So many refusals, and a shot is left alone until the user begins a new conversation. */
export const REFUSAL_STOP = 2;

/** How often each shot was declined, by its id. */
export type Refusals = Map<string, number>;

export const isGivenUp = (refusals: Refusals, shotId: string): boolean => (refusals.get(shotId) ?? 0) >= REFUSAL_STOP;

/** Counts a failure that was a refusal, and answers whether it was one. */
export function countRefusal(refusals: Refusals, shotId: string, error: string): boolean {
  const told = withoutNames(error);
  const isRefusal = !MONEY.test(told) && REFUSED.test(told);
  if (isRefusal) refusals.set(shotId, (refusals.get(shotId) ?? 0) + 1);
  return isRefusal;
}
