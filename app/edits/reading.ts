import { asText, isDict, listOrEmpty, type Dict } from '../core/values.ts';
import { boardShots } from '../project/boardOrder.ts';
import type { Project, Shot } from '../project/records.ts';
import { refuseNamesakes, shotFinder } from '../project/shotNames.ts';
import type { Refused } from './types.ts';

/** How the doors name things. Models write the same thing under many names, and leave keys empty. */

/** The first value among alternative names that is not blank. */
export function coalesceField(record: Dict, names: readonly string[]): unknown {
  const name = names.find((key) => Object.hasOwn(record, key) && asText(record[key]).trim() !== '');
  return name === undefined ? '' : record[name];
}

/** Whether one of the names is there at all, be it empty: that clears, where a missing one is an error. */
export const anyKeyPresent = (record: Dict, names: readonly string[]): boolean =>
  names.some((key) => Object.hasOwn(record, key) && record[key] !== undefined);

/** What is written under a name, as one trimmed text. */
export const wordsIn = (record: Dict, name: string): string => (Object.hasOwn(record, name) ? asText(record[name]).trim() : '');

/** The names in a list, or the one that somebody wrote in its place; the first key that holds any counts. */
export function namesIn(record: Dict, ...keys: readonly string[]): string[] {
  for (const key of keys) {
    const value = Object.hasOwn(record, key) ? record[key] : undefined;
    const names = (Array.isArray(value) ? value : [value]).map((name) => asText(name).trim()).filter(Boolean);
    if (names.length) return names;
  }
  return [];
}

/** Several names that somebody wrote as one text. */
export const namesWithin = (text: string): string[] => text.split(',').map((name) => name.trim()).filter(Boolean);

/** What is to be changed in a picture. An empty text counts as said. */
export const instructionIn = (input: Dict): string =>
  asText(['instruction', 'change', 'edit', 'prompt'].map((name) => input[name]).find((value) => value !== undefined && value !== null));

/** The edits of a call; an empty list beside a single edit counts as absent. */
export function editsOf(input: Dict): Dict[] {
  const edits = listOrEmpty(input.edits).filter(isDict);
  return edits.length ? edits : [input];
}

type Wish = { code: string };

/** What is wanted of shots, one record for each that is named. */
export const wishesOf = <One extends object>(edits: readonly Dict[], read: (edit: Dict) => One): (Wish & One)[] =>
  edits.map((edit) => ({ ...read(edit), code: wordsIn(edit, 'code') })).filter(({ code }) => code);

type Addressed<One> = { found: { shot: Shot; wish: One }[]; notFound: string[]; error?: undefined } | { error: string };

/**
 * The shots that are meant, in the order of the board, each with what is wanted of it. Whoever is named twice gets what
 * was said last; a name that several shots share means none of them.
 */
export function addressed<One extends Wish>(project: Pick<Project, 'acts'>, wishes: readonly One[]): Addressed<One> {
  const unclear = refuseNamesakes(project, wishes.map(({ code }) => code));
  if (unclear) return { error: unclear };
  const find = shotFinder(project);
  const wishFor = new Map(wishes.flatMap((wish) => find(wish.code).map((shot) => [shot, wish] as const)));
  return {
    found: boardShots(project).flatMap((shot) => (wishFor.has(shot) ? { shot, wish: wishFor.get(shot)! } : [])),
    notFound: wishes.map(({ code }) => code).filter((code) => !find(code).length),
  };
}

export const labelOf = ({ code, id }: Pick<Shot, 'code' | 'id'>): string => asText(code) || asText(id);

export const noneMatched = (notFound: readonly string[]): Refused => ({
  error: `No shot matched code(s): ${notFound.join(', ')}. Get exact codes from list_shots first.`,
});

/** Models write yes as a text, too. */
export const isYes = (value: unknown): boolean => asText(value).trim().toLowerCase() === 'true';
