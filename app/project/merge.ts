import { isDict, listOrEmpty, type Dict } from '../core/values.ts';
import type { Project } from './records.ts';
import { isRuntime, nameOf } from './snapshot.ts';

/**
 * Brings together what a page and somebody else made of the same film. `base` is the film both
 * started from, `local` the page's, `remote` the other. Nothing is lost to a write of the other
 * side: each field takes the side that changed it, the page's where both did.
 */

/** Whether two values say the same; what only the page knows counts for nothing. */
export function same(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a)) {
    return Array.isArray(b) && a.length === b.length && a.every((entry, index) => same(entry, b[index]));
  }
  if (!isDict(a) || !isDict(b)) return false;
  for (const key in a) if (!same(a[key], b[key]) && !isRuntime(key, a[key] ?? b[key])) return false;
  for (const key in b) if (a[key] === undefined && b[key] !== undefined && !isRuntime(key, b[key])) return false;
  return true;
}

/** Old films may hold two records with one id; each of them counts. */
function freeName(taken: ReadonlyMap<string, unknown>, name: string): string {
  while (taken.has(name)) name += '\n';
  return name;
}

/** The records of a list by what they are called, or null for a list of anything else. */
export function namedRecords(list: unknown): Map<string, unknown> | null {
  if (!Array.isArray(list)) return null;
  const records = new Map<string, unknown>();
  for (const entry of list) {
    const name = nameOf(entry);
    if (name === undefined) return null;
    records.set(freeName(records, name), entry);
  }
  return records;
}

const union = (...lists: Iterable<string>[]): string[] => [...new Set(lists.flatMap((list) => [...list]))];

/** Whether what is left of a list still stands in the same order. */
function isInOrder(base: readonly string[], list: readonly string[]): boolean {
  const [before, after] = [new Set(base), new Set(list)];
  return same(base.filter((name) => after.has(name)), list.filter((name) => before.has(name)));
}

/** Puts what only the other list has before the entry it stands before there. */
function weave(list: readonly string[], other: readonly string[]): string[] {
  const own = new Set(list);
  const before = new Map<string, string[]>();
  let adding: string[] = [];
  for (const name of other) {
    if (!own.has(name)) adding.push(name);
    else {
      before.set(name, adding);
      adding = [];
    }
  }
  return [...list.flatMap((name) => [...(before.get(name) ?? []), name]), ...adding];
}

/** Where one side sorted the list, its order holds, the page's first, and what the other alone has comes last. */
function mergeOrder(base: readonly string[], local: readonly string[], remote: readonly string[]): string[] {
  if (!isInOrder(base, local)) return union(local, remote);
  return isInOrder(base, remote) ? weave(local, remote) : union(remote, local);
}

function mergeValues(base: unknown, local: unknown, remote: unknown): unknown {
  if (same(base, local)) return same(local, remote) ? local : remote;
  if (same(base, remote)) return local;
  const [old, ours, theirs] = [base, local, remote].map(namedRecords);
  if (old && ours && theirs) {
    return mergeOrder([...old.keys()], [...ours.keys()], [...theirs.keys()])
      .filter((name) => ours.has(name) || !old.has(name))
      .map((name) => mergeValues(old.get(name), ours.get(name), theirs.get(name)))
      .filter((entry) => entry !== undefined);
  }
  return isDict(base) && isDict(local) && isDict(remote) ? mergeRecords(base, local, remote) : local;
}

/** What belongs to the picture that a shot shows, or the film would play the clip of another one. */
export const OF_PICTURE: ReadonlySet<string> = new Set(['src', 'srcLast', 'model', 'video', 'videoModel', 'videoPoster']);

/** The side whose picture a shot shows; neither, where both show the same. */
function givesPicture(base: Dict, local: Dict, remote: Dict): Dict | undefined {
  if (same(local.src, remote.src)) return undefined;
  return same(base.src, local.src) ? remote : local;
}

function mergeRecords(base: Dict, local: Dict, remote: Dict): Dict {
  const merged: Dict = {};
  const picture = givesPicture(base, local, remote);
  for (const key of union(Object.keys(base), Object.keys(local), Object.keys(remote))) {
    const isGiven = picture !== undefined && OF_PICTURE.has(key);
    const value = isGiven ? picture[key] : mergeValues(base[key], local[key], remote[key]);
    if (value !== undefined) merged[key] = value;
  }
  // A step back that leaves a newer picture would else call it missing, and the next batch buy it again.
  if (picture?.status !== undefined && merged.status === 'missing') merged.status = picture.status;
  return merged;
}

/** The same for one record of the film, which all three hold. */
export const mergeRecord = <T extends object>(base: T, local: T, remote: T): T => mergeValues(base, local, remote) as T;

/** What each level of the film holds the next one in. */
const CHILDREN = ['layers', 'shots'] as const;

/** A record without what it holds, and the name of the one that holds it. */
type Placed = { record: Dict; home: string };
/** Acts, layers or shots of the whole film. */
type Level = { placed: Map<string, Placed>; inHome: Map<string, string[]> };

/** A shot may move between layers, so each level is taken by itself, over the whole film. */
function levelsOf(acts: unknown): [Level, Level, Level] {
  const level = (): Level => ({ placed: new Map(), inHome: new Map() });
  const levels: [Level, Level, Level] = [level(), level(), level()];
  const place = (records: unknown, depth: number, home: string): void => {
    const { placed, inHome } = levels[depth]!;
    const names: string[] = [];
    for (const record of listOrEmpty(records).filter(isDict)) {
      const name = freeName(placed, nameOf(record) ?? '');
      const children = CHILDREN[depth];
      placed.set(name, { record: children ? { ...record, [children]: undefined } : record, home });
      names.push(name);
      if (children) place(record[children], depth + 1, name);
    }
    inHome.set(home, names);
  };
  place(acts, 0, '');
  return levels;
}

type Sides<T> = { base: T; local: T; remote: T };

/**
 * Merges one level and places what is left: where the page moved it, else where the other side has
 * it. `isGone` tells homes the page deleted; `needed` names records that must stay as homes.
 */
function mergeLevel({ base, local, remote }: Sides<Level>, isGone: (home: string) => boolean, needed: Set<string>) {
  const merged = new Map<string, Placed>();
  for (const name of union(local.placed.keys(), remote.placed.keys())) {
    const [old, ours, theirs] = [base, local, remote].map(({ placed }) => placed.get(name));
    if (old && !ours) continue;
    const isMoved = ours !== undefined && ours.home !== old?.home;
    const isKept = isMoved || needed.has(name);
    const record = mergeValues(old?.record, ours?.record, theirs?.record) ?? (isKept ? ours?.record : undefined);
    const wanted = isMoved ? ours : (theirs ?? ours)!;
    const place = isGone(wanted.home) ? ours : wanted;
    if (record && place) merged.set(name, { record: record as Dict, home: place.home });
  }
  return merged;
}

const homesIn = (merged: ReadonlyMap<string, Placed>): Set<string> =>
  new Set([...merged.values()].map(({ home }) => home));

function mergeActs(base: unknown, local: unknown, remote: unknown): Dict[] {
  const levels = { base: levelsOf(base), local: levelsOf(local), remote: levelsOf(remote) };
  const sides = (depth: 0 | 1 | 2): Sides<Level> => ({
    base: levels.base[depth],
    local: levels.local[depth],
    remote: levels.remote[depth],
  });
  const isDeleted = (depth: 0 | 1, home: string): boolean =>
    levels.base[depth].placed.has(home) && !levels.local[depth].placed.has(home);
  const isActGone = (act: string): boolean => isDeleted(0, act);
  /** A layer that the other side made in an act deleted here goes with it. */
  const isLayerGone = (layer: string): boolean =>
    isDeleted(1, layer) ||
    (!levels.local[1].placed.has(layer) && isActGone(levels.remote[1].placed.get(layer)?.home ?? ''));

  const shots = mergeLevel(sides(2), isLayerGone, new Set());
  const layers = mergeLevel(sides(1), isActGone, homesIn(shots));
  const acts = mergeLevel(sides(0), () => false, homesIn(layers));
  const merged = [acts, layers, shots];

  const assemble = (depth: 0 | 1 | 2, home: string): Dict[] => {
    const at = ({ inHome }: Level): string[] => inHome.get(home) ?? [];
    const { base, local, remote } = sides(depth);
    return mergeOrder(at(base), at(local), at(remote)).flatMap((name) => {
      const found = merged[depth]!.get(name);
      if (found?.home !== home) return [];
      if (depth === 2) return [found.record];
      return [{ ...found.record, [CHILDREN[depth]]: assemble(depth === 0 ? 1 : 2, name) }];
    });
  };
  return assemble(0, '');
}

/** Pure; the result may share parts with what it was made of. */
export function mergeConcurrentProject<Film extends Pick<Project, 'acts'>>(base: Film, local: Film, remote: Film): Film {
  if (same(base, local)) return same(local, remote) ? local : remote;
  if (same(base, remote)) return local;
  const rest = mergeRecords({ ...base, acts: null }, { ...local, acts: null }, { ...remote, acts: null });
  return { ...rest, acts: mergeActs(base.acts, local.acts, remote.acts) } as unknown as Film;
}
