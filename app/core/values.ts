/**
 * How values are read that a person, a language model or an older version may have written:
 * leniently, never raising, and never letting a stray value through to a filter, a style or a path.
 */

export type Dict = Record<string, unknown>;

/** A list that holds a record of each of these names, and no others; where one is missing, the compiler says which. */
export type AllOf<Name extends string, Listed extends readonly { name: string }[]> = [Name] extends [Listed[number]['name']]
  ? readonly (Listed[number] & { name: Name })[]
  : { lacks: Exclude<Name, Listed[number]['name']> };

export const isDict = (value: unknown): value is Dict =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const textOrEmpty = (value: unknown): string => (typeof value === 'string' ? value : '');

/** The text of any value; absent ones, no, 0 and records give the empty text. */
export function asText(value: unknown): string {
  if (typeof value === 'string') return value;
  if ((typeof value === 'number' && !Number.isNaN(value) && value !== 0) || value === true) return String(value);
  return Array.isArray(value) ? value.map(asText).join(',') : '';
}

/** One spelling for ß, which is SS in capitals, for İ, which gets longer in small letters, and for umlauts, which some systems take apart. */
export const plainLetters = (text: string): string => text.normalize('NFC').replace(/[ßẞ]/g, 'ss').replaceAll('İ', 'I');

/** A text as it is compared with others. */
export const folded = (text: string): string => plainLetters(text).toLowerCase();

/** The part of a pattern that finds a text just as it is. */
export const asPattern = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');

/** What should be a list may be anything in a half-written file, whatever its type says. */
export function listOrEmpty<T>(value: T[] | null | undefined): T[];
export function listOrEmpty(value: unknown): unknown[];
export function listOrEmpty(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** What lies at the end of a path into an answer whose shape nobody vouches for. */
export const valueAt = (value: unknown, ...path: string[]): unknown =>
  path.reduce<unknown>((inner, key) => (isDict(inner) && Object.hasOwn(inner, key) ? inner[key] : undefined), value);

export const nonEmptyTexts = (value: unknown): string[] =>
  listOrEmpty(value).filter((entry): entry is string => typeof entry === 'string' && entry !== '');

const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i;

/** The number a value stands for, or NaN: numeric texts count, as do yes (1), no and null (0). */
export function readNumber(value: unknown): number {
  if (typeof value === 'number') return Number.isFinite(value) ? value : NaN;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (value === null) return 0;
  if (typeof value !== 'string') return NaN;
  const text = value.trim();
  if (text === '') return 0;
  const number = DECIMAL.test(text) ? Number(text) : NaN;
  return Number.isFinite(number) ? number : NaN;
}

export function clampNumber(value: unknown, low: number, high: number, fallback: number): number {
  const number = readNumber(value);
  return Number.isNaN(number) ? fallback : Math.min(high, Math.max(low, number));
}

/** The first characters of a text. Half an emoji at the cut would make services refuse all that is sent with it. */
export function startOf(text: string, length: number): string {
  const isSplit = text.length > length && /[\ud800-\udbff]/.test(text.charAt(length - 1));
  return text.slice(0, isSplit ? length - 1 : length);
}

/** Trimmed and cut, without the space a cut may leave at the end: cutting again changes nothing. */
export const cutText = (value: unknown, limit = Infinity): string => startOf(asText(value).trim(), limit).trimEnd();

/** One line of text: runs of white space become one space, the ends are trimmed, the rest is cut. */
export const oneLine = (value: unknown, limit?: number): string => cutText(asText(value).replace(/\s+/g, ' '), limit);

/** One line of text that shows where it was cut. */
export function shortened(value: unknown, limit: number): string {
  const line = oneLine(value);
  return line.length > limit ? `${startOf(line, limit - 1).trimEnd()}…` : line;
}

const LEAVES_ITS_FOLDER = /^([\\/]|[a-z]:)|(^|[\\/])\.\.([\\/]|$)/i;

/** Whether a path stays inside the project folder it is relative to. */
export function isSafeRelPath(value: unknown): boolean {
  const path = asText(value).trim();
  return path !== '' && path.length <= 400 && !LEAVES_ITS_FOLDER.test(path);
}

/** A colour as it may enter a style: "#" and 3 to 8 hexadecimal digits, or the fallback. */
export const safeColour = (value: unknown, fallback = ''): string =>
  typeof value === 'string' && /^#[0-9a-f]{3,8}$/i.test(value) ? value : fallback;
