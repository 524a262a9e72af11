import { isDict, type Dict } from '../core/values.ts';

/**
 * Snapshots of a film on a page: copies that nobody changes. Each shares with the one before it whatever
 * is still the same, so that a snapshot of a long film costs little, and comparing two is quick.
 */

/** Page-only keys, and the running number of a shot, which every redraw writes anew. Scenes have numbers of their own. */
export const isRuntime = (key: string, value: unknown): boolean =>
  key.startsWith('_') || (key === 'num' && typeof value === 'string');

/** What tells the entries of a list apart: the id, or the file of a still or clip in a shot's history. */
export function nameOf(entry: unknown): string | undefined {
  if (!isDict(entry)) return undefined;
  const name = entry.id ?? entry.path;
  return typeof name === 'string' || typeof name === 'number' ? String(name) : undefined;
}

/** Finds the entry of an earlier list that one of a later list came from. */
function originsIn(earlier: readonly unknown[]): (entry: unknown, index: number) => number {
  let places: Map<string | undefined, number> | undefined;
  return (entry, index) => {
    const name = nameOf(entry);
    if (earlier[index] === entry || name === undefined || nameOf(earlier[index]) === name) return index;
    places ??= new Map(earlier.map((old, place) => [nameOf(old), place]));
    return places.get(name) ?? -1;
  };
}

function listSnapshot(list: readonly unknown[], before: readonly unknown[]): readonly unknown[] {
  const originOf = originsIn(before);
  let copy = list.length === before.length ? undefined : [...before];
  for (let index = 0; index < list.length; index++) {
    const kept = snapshot(list[index], before[originOf(list[index], index)]);
    if (kept !== before[index]) copy ??= [...before];
    if (copy) copy[index] = kept;
  }
  if (copy) copy.length = list.length;
  return copy ?? before;
}

function recordSnapshot(record: Dict, before: Dict): Dict {
  let changed: Dict | undefined;
  let count = 0;
  for (const key in record) {
    const value = record[key];
    if (value === undefined || isRuntime(key, value)) continue;
    count += 1;
    const kept = typeof value === 'object' ? snapshot(value, before[key]) : value;
    if (kept !== before[key]) (changed ??= {})[key] = kept;
  }
  if (!changed && count === Object.keys(before).length) return before;
  const copy = { ...before, ...changed };
  for (const key in before) if (record[key] === undefined) delete copy[key];
  return copy;
}

export function snapshot<T>(value: T, before?: unknown): T;
export function snapshot(value: unknown, before?: unknown): unknown {
  if (value === before) return before;
  if (Array.isArray(value)) return listSnapshot(value, Array.isArray(before) ? before : []);
  return isDict(value) ? recordSnapshot(value, isDict(before) ? before : {}) : value;
}

/**
 * A state of the film to go on working with, made from a snapshot. Whatever is as the snapshot `now` of the
 * board has it stays the board's own record, with all that only the page knows of it.
 */
export function revive<T>(wanted: T, now: unknown, board: unknown): T;
export function revive(wanted: unknown, now: unknown, board: unknown): unknown {
  if (wanted === now) return board;
  if (Array.isArray(wanted)) {
    const [old, own] = Array.isArray(now) && Array.isArray(board) ? [now, board] : [[], []];
    const originOf = originsIn(old);
    return wanted.map((entry: unknown, index) => {
      const place = originOf(entry, index);
      return revive(entry, old[place], own[place]);
    });
  }
  if (!isDict(wanted)) return wanted;
  const [old, own] = isDict(now) && isDict(board) ? [now, board] : [{}, {}];
  return Object.fromEntries(Object.entries(wanted).map(([key, value]) => [key, revive(value, old[key], own[key])]));
}
