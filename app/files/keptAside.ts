import { createHash, type BinaryLike } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { messageOf } from '../core/answers.ts';
import { isDict, listOrEmpty, readNumber, valueAt, type Dict } from '../core/values.ts';
import { atomicWrite } from './atomicWrite.ts';
import { ifThere } from './ifThere.ts';
import { readRegular } from './regularFile.ts';

/**
 * Answers that were paid for and are in no film yet, in a file beside it: a studio that ends in the middle must not pay
 * for them again.
 */
type Place = {
  folder: string;
  /** What the answers are of. */
  kind: string;
  /** The print of what was read: another import has a file of its own. */
  source: string;
};

type Order = Place & {
  /** Answers to another order are of no use. Its own words, where whoever goes on has to know them. */
  print: string | object;
};

const pathOf = ({ folder, kind, source }: Place): string => join(folder, `.zemro-${kind}-${source.slice(0, 16)}.json`);

/** Whether a file is called like one that holds such answers. */
export const isKeptAside = (name: string): boolean => /^\.zemro-[a-z-]+-[0-9a-f]{16}\.json$/.test(name);

/** Two orders with the same print lead to the same answers. */
export function printOf(...parts: readonly BinaryLike[]): string {
  const hash = createHash('sha256');
  for (const part of parts) hash.update(part).update('\0');
  return hash.digest('hex');
}

type Kept = {
  print: unknown;
  answers: unknown[];
  /** The time of the last answer. */
  keptAt: number;
};

/** What could not be written, by its place: on a full disk it is kept as long as the studio runs. */
const unwritten = new Map<string, string>();

/** Whatever was ordered last; nothing once that is in a film. */
export async function lastKeptAside(place: Place): Promise<Kept | undefined> {
  const path = pathOf(place);
  try {
    const content = unwritten.get(path) ?? (await ifThere(readRegular(path)));
    if (!content) return undefined;
    const kept: unknown = JSON.parse(content.toString());
    return { print: valueAt(kept, 'print'), answers: listOrEmpty(valueAt(kept, 'answers')), keptAt: readNumber(valueAt(kept, 'keptAt')) || 0 };
  } catch (error) {
    console.warn('[files] what was kept aside can’t be used:', messageOf(error));
    return { print: undefined, answers: [], keptAt: 0 };
  }
}

export async function keptAside({ print, ...place }: Order): Promise<unknown[]> {
  const last = await lastKeptAside(place);
  return last && isDeepStrictEqual(last.print, print) ? last.answers : [];
}

/** Whoever has paid goes on with the answers in hand, also when they can't be written. */
export async function keepAside({ print, ...place }: Order, answers: readonly unknown[]): Promise<void> {
  const [path, content] = [pathOf(place), JSON.stringify({ print, answers, keptAt: Date.now() })];
  try {
    await atomicWrite(path, content);
    unwritten.delete(path);
  } catch (error) {
    unwritten.set(path, content);
    console.warn('[files] nothing could be kept aside:', messageOf(error));
  }
}

/** Stands where an answer would, for what was asked for and can't be had. */
type InVain = { timesInVain: number; error: string };

const isInVain = (kept: unknown): kept is InVain => typeof valueAt(kept, 'timesInVain') === 'number';

/** What is left of an answer by itself; nothing where none has come. */
export const answerIn = (kept: unknown): Dict | undefined => (isDict(kept) && !isInVain(kept) ? kept : undefined);

/** Counts one more failure that is due to what was asked, and to no service, key or account. */
export const onceMoreInVain = (kept: unknown, error: string): InVain => ({ timesInVain: (isInVain(kept) ? kept.timesInVain : 0) + 1, error });

/** What has failed twice is paid for no third time, and keeps nothing else waiting. */
export const isGivenUp = (kept: unknown): boolean => isInVain(kept) && kept.timesInVain > 1;

export const reasonIn = (kept: unknown): string => (isInVain(kept) ? kept.error : '');

/** Called once the answers are in a film. A file that stays would only offer them again. */
export async function forgetAside(place: Place): Promise<void> {
  const path = pathOf(place);
  unwritten.delete(path);
  await rm(path, { force: true }).catch((error: unknown) => console.warn('[files] what was kept aside stays:', messageOf(error)));
}
