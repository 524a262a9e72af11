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

/** Made in steps; the project must stay as it is until the last. */
export function* storedForm(project: Dict): Steps<Buffer> {
  let bytes = memory();
  let size = 0;
  const add = (text: string): void => {
    // No character takes more than three bytes for each of its units.
    const needed = size + text.length * 3;
    if (needed > bytes.length) bytes = Buffer.concat([bytes.subarray(0, size)], needed * 2);
    size += bytes.write(text, size);
  };

  const { outline, shotLists } = withoutShots(project, PLACE);
  for (const [index, part] of JSON.stringify(stored(outline), null, 2).split(`"${PLACE}"`).entries()) {
    const shots = shotLists[index - 1] ?? [];
    for (let first = 0; first < shots.length; first += SHOTS_AT_ONCE) {
      add((first ? ',' : '[') + NEXT_SHOT);
      add(indented(stored(shots.slice(first, first + SHOTS_AT_ONCE))).slice(BEFORE.length, -AFTER.length));
      yield;
    }
    add(index ? END_OF_SHOTS + part : part);
  }
  usualSize = bytes.length;
  return bytes.subarray(0, size);
}
