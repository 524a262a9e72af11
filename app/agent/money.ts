import { isDict } from '../core/values.ts';

/** The figures of the catalogues are no prices that a user may be told, so the assistant never reads them. */

const MONEY_WORDS = new Set(
  ('cost costs price prices pricing amount amounts usd eur gbp dollar dollars euro euros cent cents credit credits spend ' +
    'spent spending budget fee fees charge charges billed billing invoice').split(' '),
);

const moneyWords = (key: string): string[] =>
  key.replace(/([a-z0-9])([A-Z])/g, '$1 $2').toLowerCase().split(/[^a-z0-9]+/);

/** Whole words only: a costume costs nothing. */
export const isMoneyKey = (key: string): boolean => moneyWords(key).some((word) => MONEY_WORDS.has(word));

const DEEPEST = 8;

/** A copy of a tool's result without what names a sum, at whatever depth tools put one. */
export function stripMoneyFromResult<T>(value: T, level?: number): T;
export function stripMoneyFromResult(value: unknown, level = 0): unknown {
  if (level > DEEPEST) return value;
  const stripped = (inner: unknown): unknown => stripMoneyFromResult(inner, level + 1);
  if (Array.isArray(value)) return value.map(stripped);
  if (!isDict(value)) return value;
  return Object.fromEntries(Object.entries(value).flatMap(([key, inner]) => (isMoneyKey(key) ? [] : [[key, stripped(inner)]])));
}
