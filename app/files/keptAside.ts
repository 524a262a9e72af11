import { createHash, type BinaryLike } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../core/answers.ts';
import { isDict, listOrEmpty, textOrEmpty, valueAt, type Dict } from '../core/values.ts';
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
  /** Of the order: answers to another one are of no use. */
  print: string;
};

type AnyOrder = Omit<Place, 'print'>;

const pathOf = ({ folder, kind, source }: AnyOrder): string => join(folder, `.zemro-${kind}-${source.slice(0, 16)}.json`);

/** Whether a file is called like one that holds such answers. */
export const isKeptAside = (name: string): boolean => /^\.zemro-[a-z-]+-[0-9a-f]{16}\.json$/.test(name);

/** Two orders with the same print lead to the same answers. */
export function printOf(...parts: readonly BinaryLike[]): string {
  const hash = createHash('sha256');
  for (const part of parts) hash.update(part).update('\0');
  return hash.digest('hex');
}

type Kept = {
  /** Of the order that was answered. */
  print: string;
  answers: unknown[];
};

/** Whatever was ordered last; nothing once that is in a film. */
export async function lastKeptAside(place: AnyOrder): Promise<Kept | undefined> {
  try {
    const content = await ifThere(readRegular(pathOf(place)));
    if (!content) return undefined;
    const kept: unknown = JSON.parse(content.toString());
    return { print: textOrEmpty(valueAt(kept, 'print')), answers: listOrEmpty(valueAt(kept, 'answers')) };
  } catch (error) {
    console.warn('[files] what was kept aside can’t be used:', messageOf(error));
    return { print: '', answers: [] };
  }
}

export async function keptAside({ print, ...place }: Place): Promise<unknown[]> {
  const last = await lastKeptAside(place);
  return last?.print === print ? last.answers : [];
}

/** Whoever has paid goes on with the answers in hand, also when they can't be kept; answers whether they are. */
export const keepAside = ({ print, ...place }: Place, answers: readonly unknown[]): Promise<boolean> =>
  atomicWrite(pathOf(place), JSON.stringify({ print, answers })).then(
    () => true,
    (error: unknown) => {
      console.warn('[files] nothing could be kept aside:', messageOf(error));
      return false;
    },
  );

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

/** Called once the answers are in a film, which is no worse for a file that stays. */
export const forgetAside = (place: AnyOrder): Promise<void> =>
  rm(pathOf(place), { force: true }).catch((error: unknown) => console.warn('[files] what was kept aside stays:', messageOf(error)));
