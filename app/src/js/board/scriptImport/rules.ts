import { clock } from '../../../../core/lengths.ts';
import { detectFilms } from '../../../../intake/script/script-chunker.ts';

/** How the texts typed into the import of a script are read. */

const SHORTEST_SEC = 3;
const LONGEST_SEC = 7200;

/** "1:30", "1:30 min" or "1:30:00". */
const CLOCK = /^(?:(\d):)?(\d{1,3}):([0-5]?\d)(?:[ \t]*m\p{L}*\.?)?$/iu;
const AMOUNT = /^(\d+(?:[.,]\d+)?)[ \t]*(\p{L}*)\.?[ \t]*(.*)$/u;

/** What is written behind hours or minutes counts in the next smaller unit, unless it names its own: "1h30", "2 min 5". */
function secondsIn(text: string, usual = 1): number {
  const [, amount, unit = '', rest = ''] = AMOUNT.exec(text) ?? [];
  if (!amount) return 0;
  const each = /^(?:h|st)/i.test(unit) ? 3600 : /^m/i.test(unit) ? 60 : unit ? 1 : usual;
  return parseFloat(amount.replace(',', '.')) * each + secondsIn(rest, Math.max(1, each / 60));
}

/** The seconds that a film's wished length stands for: "1:30", "90", "2 min" or "1 h"; 0: any. */
export function parseTargetSec(text: string): number {
  const wish = text.trim();
  const [, hours = 0, minutes, rest] = CLOCK.exec(wish) ?? [];
  const seconds = minutes ? Number(hours) * 3600 + Number(minutes) * 60 + Number(rest) : secondsIn(wish);
  return seconds > 0 ? Math.min(LONGEST_SEC, Math.max(SHORTEST_SEC, Math.round(seconds))) : 0;
}

export const formatSec = (seconds: number): string => (seconds < 60 ? `${seconds}s` : clock(seconds));

const upTo = (count: number): number[] => Array.from({ length: count }, (_, index) => index);

/** The indexes of the parts that a text such as "2, 5-7" names, of `count` in all; a text that names none means all. */
export function partsNamed(text: string, count: number): number[] {
  const ranges = text.split(',').flatMap((piece) => {
    const [, first, last = first] = /^\s*(\d+)(?:\s*-\s*(\d+))?\s*$/.exec(piece) ?? [];
    return first ? [[Number(first), Number(last)].sort((a, b) => a - b)] : [];
  });
  const named = upTo(count).filter((index) => ranges.some(([first, last]) => first! <= index + 1 && index + 1 <= last!));
  return named.length ? named : upTo(count);
}

export const countWords = (text: string): number => text.match(/\S+/g)?.length ?? 0;

/** About what a service counts. */
export const countTokens = (text: string): number => Math.ceil(text.length / 4);

/** All the films of a document, in place of the number of one of them. */
export const ALL_FILMS = 'all';

/** What is to become a storyboard: the chosen film of a document that holds several, or all of its text. */
export const chosenScript = (script: string, film: string): string => detectFilms(script).films[Number(film)]?.text || script;

/**
 * What a new reading of a script, with these of its parts, begins with: what is asked for anew goes, and all of the last
 * reading where its parts can't stay. Only a whole answer is given up unasked, and only for another whole one.
 */
export function readAnew<Part>(
  last: readonly (Part | null)[],
  { parts, wanted, canStay }: { parts: number; wanted: readonly number[]; canStay: boolean },
): { storyboards: (Part | null)[]; isAskedFirst: boolean } {
  const storyboards = upTo(parts).map((index) => (canStay && !wanted.includes(index) ? last[index]! : null));
  const losesAny = last.some((part, index) => part && !storyboards[index]);
  const isWhole = last.every(Boolean) && storyboards.every((part, index) => part ?? wanted.includes(index));
  return { storyboards, isAskedFirst: losesAny && !isWhole };
}
