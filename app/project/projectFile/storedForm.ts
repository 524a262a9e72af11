import { randomBase36 } from '../../core/ids.ts';
import type { Steps } from '../../core/steps.ts';
import type { Dict } from '../../core/values.ts';
import { withoutShots } from './withoutShots.ts';

/** The bytes a project is stored as: indented by two spaces, without runtime keys. */

/** The value without its runtime keys. Only what holds one is copied: every save asks this of every record. */
function stored(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return storedList(value);
  const record = value as Dict;
  let copy: Dict | undefined;
  for (const key in record) {
    const entry = record[key];
    const kept = key.startsWith('_') ? undefined : stored(entry);
    if (kept !== entry) (copy ??= { ...record })[key] = kept;
  }
  return copy ?? record;
}

function storedList(list: unknown[]): unknown[] {
  let copy: unknown[] | undefined;
  for (let index = 0; index < list.length; index++) {
    const kept = stored(list[index]);
    if (kept !== list[index]) (copy ??= [...list])[index] = kept;
  }
  return copy ?? list;
}

/**
 * A long film's text in one piece takes twice the time of small pieces, so the shots are written a
 * few at a time into the places an outline of the project leaves for them.
 */
const SHOTS_AT_ONCE = 8;
const PLACE = randomBase36(24);

/** What stands around shots at their depth: six lists, one within the other, indent as the film does. */
const indented = (shots: unknown): string => JSON.stringify([[[[[shots]]]]], null, 2);
const [BEFORE = '', AFTER = ''] = indented([0]).split('0');
const NEXT_SHOT = BEFORE.slice(BEFORE.lastIndexOf('\n'));
const END_OF_SHOTS = AFTER.slice(0, AFTER.indexOf(']') + 1);

const wordsOfShots = (shots: unknown[]): string => NEXT_SHOT + indented(stored(shots)).slice(BEFORE.length, -AFTER.length);

/** One entry of the project, without the braces around it. */
const wordsOfEntry = (key: string, value: unknown): string => JSON.stringify({ [key]: value }, null, 2).slice(1, -2);

/** The words of records that nobody changes any more: a film with one new shot is written in those of everything else. */
const settled = new WeakMap<object, Buffer>();

function freeze(value: unknown): void {
  if (typeof value !== 'object' || value === null) return;
  Object.values(value).forEach(freeze);
  Object.freeze(value);
}

function settledWords(record: object, wordsOf: () => string): Buffer {
  const known = settled.get(record);
  if (known) return known;
  freeze(record);
  const words = Buffer.from(wordsOf());
  settled.set(record, words);
  return words;
}

let usualSize = 1 << 20;

/** Results that come one after the other save the film again and again. */
const KEPT_MS = 5000;
let spare: { bytes: Buffer; timer: NodeJS.Timeout } | undefined;

function memory(): Buffer {
  const { bytes, timer } = spare ?? {};
  clearTimeout(timer);
  spare = undefined;
  return bytes ?? Buffer.allocUnsafe(usualSize);
}

/** For the next save to write into: fresh memory costs a long film more time than its words do. */
export function handBack({ buffer }: Buffer): void {
  clearTimeout(spare?.timer);
  spare = { bytes: Buffer.from(buffer), timer: setTimeout(() => (spare = undefined), KEPT_MS).unref() };
}

/**
 * Made in steps; the project must stay as it is until the last. One that is written again and again `settles` its shots
 * and its timeline: whoever changes one later puts another record in its place.
 */
export function* storedForm(project: Dict, { settles = false } = {}): Steps<Buffer> {
  let bytes = memory();
  let size = 0;
  const makeRoom = (needed: number): void => {
    if (size + needed > bytes.length) bytes = Buffer.concat([bytes.subarray(0, size)], (size + needed) * 2);
  };
  const add = (text: string): void => {
    // No character takes more than three bytes for each of its units.
    makeRoom(text.length * 3);
    size += bytes.write(text, size);
  };
  const addSettled = (record: object, wordsOf: () => string): void => {
    const words = settledWords(record, wordsOf);
    makeRoom(words.length);
    bytes.set(words, size);
    size += words.length;
  };

  function* addActs(acts: unknown): Steps<void> {
    const { outline, shotLists } = withoutShots({ acts }, PLACE);
    for (const [index, part] of wordsOfEntry('acts', stored(outline.acts)).split(`"${PLACE}"`).entries()) {
      const shots = shotLists[index - 1] ?? [];
      for (let first = 0; first < shots.length; first += SHOTS_AT_ONCE) {
        const some = shots.slice(first, first + SHOTS_AT_ONCE);
        for (const [place, shot] of settles ? some.entries() : []) {
          add(first + place ? ',' : '[');
          addSettled(shot as object, () => wordsOfShots([shot]));
        }
        if (!settles) add((first ? ',' : '[') + wordsOfShots(some));
        yield;
      }
      add(index ? END_OF_SHOTS + part : part);
    }
  }

  let before = '{';
  for (const [key, value] of Object.entries(project)) {
    if (key.startsWith('_') || value === undefined) continue;
    add(before);
    before = ',';
    if (key === 'acts') yield* addActs(value);
    else if (settles && key === 'timeline') addSettled(value as object, () => wordsOfEntry(key, stored(value)));
    else add(wordsOfEntry(key, stored(value)));
  }
  add('\n}');
  usualSize = bytes.length;
  return bytes.subarray(0, size);
}
