import { isDict, type Dict } from '../core/values.ts';
import type { Project } from './records.ts';
import { mergeConcurrentProject, namedRecords, OF_PICTURE } from './merge.ts';

/**
 * What a page has not brought to disk yet is kept aside in the browser, so that a crash of the
 * page costs nothing: not while a save waits for a batch, nor while the disk refuses it.
 */

type Film = Pick<Project, 'acts'>;
type Pair = readonly [before: unknown, after: unknown];

/** What two snapshots differ in, as two films that merge with a third just as the whole ones do. */
function differences(before: unknown, after: unknown): Pair {
  const [old, now] = [namedRecords(before), namedRecords(after)];
  if (old && now) {
    const common = [...old].filter(([name]) => now.has(name));
    const pairs = new Map(common.map(([name, record]) => [name, differences(record, now.get(name))]));
    const side = (records: ReadonlyMap<string, unknown>, which: 0 | 1): unknown[] =>
      [...records].map(([name, record]) => pairs.get(name)?.[which] ?? record);
    return [side(old, 0), side(now, 1)];
  }
  if (!isDict(before) || !isDict(after)) return [before, after];
  const [less, more]: [Dict, Dict] = [{}, {}];
  const keys = [...new Set([...Object.keys(before), ...Object.keys(after)])];
  const isChanged = (key: string): boolean => before[key] !== after[key];
  const isShownAnew = keys.some((key) => OF_PICTURE.has(key) && isChanged(key));
  for (const key of keys) {
    const isNeeded = key === 'id' || key === 'path' || (isShownAnew && OF_PICTURE.has(key));
    if (isNeeded || isChanged(key)) [less[key], more[key]] = differences(before[key], after[key]);
  }
  return [less, more];
}

/** The unsaved work as text; the states lead from what the disk is known to hold to what the page holds. */
export function packUnsaved(states: readonly Film[]): string {
  const steps = states.slice(1).map((state, index) => [states[index]!, state] as const);
  const changes = steps.filter(([before, after]) => before !== after).map((step) => differences(...step));
  return changes.length ? JSON.stringify(changes) : '';
}

/**
 * Unsaved work on top of a film. The film may have been worked on elsewhere since; where both
 * changed the same, the newer film keeps what it says.
 */
export const unpackUnsaved = <T extends Film>(packed: string, film: T): T =>
  packed
    ? (JSON.parse(packed) as [T, T][]).reduce(
        (merged, [before, after]) => mergeConcurrentProject(before, merged, after),
        film,
      )
    : film;
