import { idCharacters } from '../../core/ids.ts';
import { asText, isDict, readNumber, type Dict } from '../../core/values.ts';

/**
 * A record is put in order by a table with one rule for each of its keys. A rule answers what the
 * key holds from now on, `undefined` for "absent"; it may look at the record for what depends on
 * other keys, and finds those that stand before it in the table already in order.
 */
export type Rule<Value> = (value: unknown, record: Dict) => Value;
export type Rules<T> = { readonly [Key in keyof T]-?: Rule<T[Key]> };

/** Puts a record in order where it stands, so that keys without a rule survive. */
export function repair<T>(record: Dict, rules: Rules<T>): T {
  for (const key in rules) {
    const stored = record[key];
    const value = rules[key](stored, record);
    if (value === stored) continue;
    if (value === undefined) delete record[key];
    else record[key] = value;
  }
  return record as T;
}

/** A new record that holds what the rules name and nothing else. */
export function rebuild<T>(source: Dict, rules: Rules<T>): T {
  const record: Dict = {};
  for (const key in rules) {
    const value = rules[key](source[key], source);
    if (value !== undefined) record[key] = value;
  }
  return record as T;
}

const damaged = (what: string): Error => new Error(`The project is damaged: ${what}.`);

/** The entries of a list the film cannot do without; anything else than records in it is damage. */
export function recordsOf<T>(value: unknown, name: string, inOrder: (record: Dict, index: number) => T): T[] {
  if (!value) return [];
  if (!Array.isArray(value)) throw damaged(`"${name}" is not a list`);
  return value.map((entry: unknown, index) => {
    if (!isDict(entry)) throw damaged(`entry ${index + 1} of "${name}" is not a record`);
    return inOrder(entry, index);
  });
}

/** A list in which a language model may have left bare names, with a record in the place of each. */
export const namesAsRecords = (value: unknown, toRecord: (name: string) => Dict): unknown =>
  Array.isArray(value)
    ? value.map((entry: unknown) => (isDict(entry) || entry === null ? entry : toRecord(words(entry))))
    : value;

/** The text of any value. A record somebody wrote where a text belongs keeps its words. */
export const words = (value: unknown): string =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : asText(value);

export const text =
  (fallback = ''): Rule<string> =>
  (value) =>
    value ? words(value) : fallback;

export const textIfAny: Rule<string | undefined> = (value) =>
  typeof value === 'string' ? value : words(value) || undefined;

export const flag: Rule<boolean> = Boolean;
export const flagIfAny: Rule<boolean | undefined> = (value) => (value === undefined ? undefined : Boolean(value));
export const trueOrAbsent: Rule<true | undefined> = (value) => (value ? true : undefined);

export function numberIfAny(value: unknown): number | undefined {
  const number = readNumber(value);
  return Number.isNaN(number) ? undefined : number;
}

/** One word that reaches class names and file names. */
export const word =
  (fallback: string): Rule<string> =>
  (value) =>
    idCharacters(asText(value)) || fallback;

/** A list of ids or paths; numbers count as what they read. */
export const texts: Rule<string[]> = (value) => (Array.isArray(value) ? value.map(words) : []);
