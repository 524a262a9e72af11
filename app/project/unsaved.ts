import { refuse, type Refusal } from '../core/answers.ts';
import { isDict, type Dict } from '../core/values.ts';
import { repairAnchors, snapshotMainLines } from './film-order.ts';
import { mergeConcurrentProject, namedRecords, OF_PICTURE } from './merge.ts';
import type { Project } from './records.ts';
import { separateTwins } from './twins.ts';

/**
 * What a page has not brought to disk yet is kept aside in the browser, so that a crash of the
 * page costs nothing: not while a save waits for a batch, nor while the disk refuses it.
 */

type Film = Pick<Project, 'acts'>;
type Pair = readonly [before: unknown, after: unknown];

/** Where the shots of a film stand. */
const HOMES: ReadonlySet<string> = new Set(['acts', 'layers', 'shots']);
/** A merge decides these together. */
const isOfLook = (key: string): boolean => OF_PICTURE.has(key) || key === 'status';
const isHome = (record: unknown): boolean => isDict(record) && ('layers' in record || 'shots' in record);

/**
 * What two snapshots differ in, as two films that merge with a third just as the whole ones do. `isWhole` has each changed
 * record come with all that it says, and each shot with its place: the third film may have lost or moved it.
 */
function differences(before: unknown, after: unknown, isWhole = false): Pair {
  const [old, now] = [namedRecords(before), namedRecords(after)];
  if (old && now) {
    const common = [...old].filter(([name]) => now.has(name));
    const pairOf = (record: unknown, other: unknown): Pair =>
      isWhole && record !== other && !isHome(record) ? [record, other] : differences(record, other, isWhole);
    const pairs = new Map(common.map(([name, record]) => [name, pairOf(record, now.get(name))]));
    const side = (records: ReadonlyMap<string, unknown>, which: 0 | 1): unknown[] =>
      [...records].map(([name, record]) => pairs.get(name)?.[which] ?? record);
    return [side(old, 0), side(now, 1)];
  }
  if (!isDict(before) || !isDict(after)) return [before, after];
  const [less, more]: [Dict, Dict] = [{}, {}];
  const keys = [...new Set([...Object.keys(before), ...Object.keys(after)])];
  const isChanged = (key: string): boolean => before[key] !== after[key];
  const isShownAnew = keys.some((key) => isOfLook(key) && isChanged(key));
  const isAll = isWhole && before !== after && isHome(before);
  for (const key of keys) {
    const isPlace = key === 'id' || key === 'path' || (isWhole && HOMES.has(key));
    const isNeeded = isPlace || isAll || (isShownAnew && isOfLook(key));
    if (isNeeded || isChanged(key)) [less[key], more[key]] = differences(before[key], after[key], isWhole);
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

/** What a page has changed in a film, as text for whoever can bring it into the film while nobody else writes it. */
export const packChanges = (before: Film, after: Film): string => JSON.stringify(differences(before, after, true));

export const ANOTHER_FILM =
  'Another film lies in this folder now. Open yours again where it lies: unsaved changes of the board come back there.';

/** Whether another film has taken the place of one. One without an id may be any. */
export const isOtherFilm = (one: Pick<Project, 'id'>, other: Pick<Project, 'id'>): boolean =>
  one.id !== undefined && other.id !== undefined && one.id !== other.id;

/** Brings the changes of a page into a film, where it stands. Where others have changed the same, the page's are kept. */
export function takeChanges(packed: string, film: Project): Refusal | void {
  const [before, after] = JSON.parse(packed) as [Project, Project];
  if (isOtherFilm(before, film)) return refuse(ANOTHER_FILM);
  const merged = mergeConcurrentProject(before, after, film);
  for (const key of Object.keys(film) as (keyof Project)[]) if (!(key in merged)) delete film[key];
  Object.assign(film, merged);
  separateTwins(film.acts);
  repairAnchors(film.acts, snapshotMainLines(before.acts));
}
