import { CANCELLED, withoutNames } from '../../../core/answers.ts';
import { oneLine } from '../../../core/values.ts';
import type { BatchResults } from '../../../generation/types.ts';
import { isErrorNotice, tellUntilRead, toast } from './toast.ts';

const READING_MS = 5000;
const LONGEST_REASON = 240;
/** So many words in a row are a quotation and no accident. */
const QUOTED_WORDS = 3;

const KEY = 'API key problem — check your key in Settings → API Keys.';
const CREDIT = 'Out of credits / quota — top up at your provider.';

/** The main process names some work before the reason, which alone says what to do. */
const reasonIn = (error: string): string => error.replace(/^AI (matte|merge) failed: /, '');

/** How a message tells that a service has taken the order, or may have. */
const TAKEN = /\bJob \S+ — |still running at|may have arrived/;

/** What a provider's words mean to the user; the first that fits counts. */
const CATEGORIES: readonly (readonly [sign: RegExp, message: string])[] = [
  // To try again at once would buy it twice.
  [
    /^File write error: Job \S+ — .*\bURL: /s,
    'It is made and paid for, but could not be written to disk — free some space, and save it from its address before you order again.',
  ],
  [/^File write error/, 'The result could not be written to disk — free some space or check the drive.'],
  [/^Job \S+ — .*\bURL: /s, 'It is made and paid for, but could not be fetched — save it from its address before you order again.'],
  [TAKEN, 'The order may be billed — look at your provider before you order again.'],
  [
    /nsfw|moderat|content policy|content filter|flagged|safety|sensitive|prohibited|restricted|disallow|violat/i,
    "⚠ Blocked by the model's content filter — rephrase the prompt or try another model. A retry often works.",
  ],
  [
    /\b(429|503)\b|rate.?limit|too many requests|overload|capacity|\bbusy\b/i,
    'Provider busy / rate-limited — wait a moment and try again.',
  ],
  [/invalid (api )?key|missing .*key|\bno .*\bkey\b/i, KEY],
  // Services also refuse an empty account by 401 and 403.
  [/\b402\b|\bcredit|balance/i, CREDIT],
  [/\b(401|403)\b|unauthor|forbidden/i, KEY],
  [/quota|insufficient|billing|payment|exceeded/i, CREDIT],
  [
    /timeout|timed out|network|socket|econn|enotfound|getaddr|\bdns\b|fetch failed/i,
    'Network problem — check your connection and try again.',
  ],
];

const WORD = /[\p{L}\p{N}]+/gu;

/** Takes out what a service quotes of a text that it was sent. */
function withoutQuotes(reason: string, sent: string): string {
  const text = ` ${(sent.toLowerCase().match(WORD) ?? []).join(' ')} `;
  const words = [...reason.matchAll(WORD)].map(({ 0: word, index }) => ({ word: word.toLowerCase(), index, end: index + word.length }));
  const isQuoted = (from: number, to: number): boolean =>
    to <= words.length && text.includes(` ${words.slice(from, to).map(({ word }) => word).join(' ')} `);
  let left = '';
  let end = 0;
  for (let from = 0; from < words.length; from++) {
    let to = from + QUOTED_WORDS;
    if (!isQuoted(from, to)) continue;
    while (isQuoted(from, to + 1)) to += 1;
    left += reason.slice(end, words[from]!.index);
    end = words[to - 1]!.end;
    from = to - 1;
  }
  return left + reason.slice(end);
}

/** Where a long reason is cut. The address of a paid result is of use only whole. */
function endOf(reason: string): number {
  const addresses = [...reason.matchAll(/https?:\S+/g)].filter(({ index }) => index < LONGEST_REASON);
  return Math.max(LONGEST_REASON, ...addresses.map(({ 0: address, index }) => index + address.length));
}

/** Why a still or a clip could not be made, in one line. What the user had sent, or calls something, is no sign of the reason. */
export function friendlyGenError(told: string, sent = ''): string {
  const error = reasonIn(told);
  // A service that has begun may charge for what nobody waits for any more, and nobody here knows whether one has.
  if (error === CANCELLED) return 'Generation cancelled. What was ordered by then may be billed all the same.';
  if (/no project/i.test(error)) return 'No project open.';
  const whole = oneLine(error);
  const end = endOf(whole);
  const reason = whole.length > end ? `${whole.slice(0, end)}…` : whole;
  const signs = withoutQuotes(withoutNames(error), sent);
  const message = CATEGORIES.find(([sign]) => sign.test(signs))?.[1];
  return message ? `${message}  ·  Reason: ${reason}` : reason || 'Unknown error';
}

type Failure = BatchResults['failed'][number];

/** Shots that failed for one reason stand together, in the order of their first. */
export function failuresByReason(failed: readonly Failure[], reasonOf: (failure: Failure) => string) {
  const reasons = new Map<string, Failure[]>();
  for (const failure of failed) {
    const reason = reasonOf(failure);
    reasons.set(reason, [...(reasons.get(reason) ?? []), failure]);
  }
  return [...reasons].map(([error, shots]) => ({ error, shots }));
}

/** Why some work failed, behind its name; the main process may have said that already. */
export const failureOf = (work: string, reason: string): string => `${work} failed: ${reason.replace(`${work} failed: `, '') || 'unknown'}`;

/** What is paid for can still be had at its service, so nobody may miss that. */
export const isTaken = (error: string): boolean => TAKEN.test(error);

/** Tells it long enough to be read, since it may have been billed. */
export function tellGenError(error: string, sent?: string, work?: string): void {
  const reason = friendlyGenError(error, sent);
  if (reasonIn(error) === CANCELLED) return toast(reason, READING_MS);
  const words = work ? failureOf(work, reason) : reason;
  const tell = isTaken(error) ? tellUntilRead : toast;
  tell(isErrorNotice(words) ? words : `✕ ${words}`);
}
