import { CANCELLED } from '../core/answers.ts';
import { textOrEmpty, valueAt } from '../core/values.ts';

/** What callers tell apart: a Stop, a silence that we ended, an answer cut off at its limit, a model that declined. */
type Marks = { cancelled?: true; idleTimeout?: true; truncated?: true; declined?: true };
export type ModelFailure = Error & Marks;

export const failure = (message: string, marks: Marks = {}): ModelFailure => Object.assign(new Error(message), marks);

export const stopped = (): ModelFailure => failure(CANCELLED, { cancelled: true });

/** A service that declines to answer still answers, with nothing in it. */
export const declined = (reason = ''): ModelFailure =>
  failure(`The model declined to answer this request. Reword the text and try again.${reason && ` (${reason})`}`, {
    declined: true,
  });

export const isMarked = (error: unknown, mark: keyof Marks): boolean => valueAt(error, mark) === true;

/** Whether a failure is told in our own words, and not in those of a service. */
export const isOwn = (error: unknown): boolean =>
  (['cancelled', 'idleTimeout', 'truncated', 'declined'] as const).some((mark) => isMarked(error, mark));

const MISSING_CREDIT = /quota|billing|credit/i;
const BUSY = /rate_?limit|overloaded|timeout|^api_error$|server_error/i;
const PERMANENT = /quota|billing|payment|incorrect api key|authentication|permission_error|unauthorized|invalid_request|invalid.*api.?key/is;
const BUSY_STATUS = new Set([408, 409, 429, 500, 502, 503, 504, 529]);
const FOR_NOW = /overloaded|rate.?limit|temporar|timeout|ECONNRESET|ETIMEDOUT|EAI_AGAIN|ENOTFOUND|socket hang up|\b(503|529)\b/is;

/** The words by which services name their errors; those of the connection name themselves. */
const namesOf = (error: unknown): string[] =>
  [valueAt(error, 'type'), valueAt(error, 'code'), valueAt(error, 'error', 'type'), valueAt(error, 'cause', 'code')].map(textOrEmpty);

export const lacksCredit = (error: unknown): boolean => namesOf(error).some((name) => MISSING_CREDIT.test(name));
export const isBusy = (error: unknown): boolean => !lacksCredit(error) && namesOf(error).some((name) => BUSY.test(name));

/** What a service refuses for what it was sent. */
const WRONG_STATUS = new Set([400, 413, 422]);
const WRONG_REQUEST = /invalid_request|too_large/i;
const SPENT = /credit balance|quota|billing|(usage|spend\w*) limit/i;

/**
 * Whether a failure says nothing of what was sent: without credit or a valid key, from a busy service or one that is out
 * of reach, anything else would have failed as well.
 */
export function wouldFailAny(error: unknown): boolean {
  if (isOwn(error)) return isMarked(error, 'cancelled') || isMarked(error, 'idleTimeout');
  const cause = valueAt(error, 'cause');
  if (cause instanceof Error) return wouldFailAny(cause);
  const status = valueAt(error, 'status');
  if (typeof status !== 'number') return namesOf(error).some((name) => name && !WRONG_REQUEST.test(name));
  return !WRONG_STATUS.has(status) || lacksCredit(error) || SPENT.test(textOrEmpty(valueAt(error, 'message')));
}

/**
 * Whether the same request may succeed in a moment. How the service names the error counts before its words: a busy
 * service may well invite its user to add a payment method.
 */
export function isTransientApiError(error: unknown): boolean {
  if (!error || isMarked(error, 'cancelled') || isMarked(error, 'idleTimeout')) return false;
  if (lacksCredit(error)) return false;
  if (isBusy(error)) return true;
  const words = [textOrEmpty(valueAt(error, 'message')), ...namesOf(error), textOrEmpty(valueAt(error, 'cause', 'message'))].join(' ');
  if (PERMANENT.test(words)) return false;
  const status = valueAt(error, 'status') ?? valueAt(error, 'statusCode') ?? valueAt(error, 'response', 'status');
  return BUSY_STATUS.has(Number(status)) || FOR_NOW.test(words);
}
