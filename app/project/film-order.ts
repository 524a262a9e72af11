import { asText } from '../core/values.ts';
import { shotPlaces } from './boardOrder.ts';
import type { Act, Layer, Project, Shot } from './records.ts';

/**
 * The one answer to "in which order does the film play". The first layer of an act is its main
 * line; a shot on any other layer is an insert and plays behind the main-line shot it is anchored
 * to, or at the end of its act, so that no shot ever falls out of the film.
 */

export type FilmOrderEntry = {
  shot: Shot;
  act: Act;
  /** Index of the act in the whole list, skipped acts included. */
  ai: number;
  layer: Layer;
  /** Index of the layer in its act; 0 is the main line. */
  li: number;
  insert: boolean;
  /** The main-line shot this insert was placed behind. */
  anchorId: string | null;
};

export type FilmOrderOptions = {
  includeLayer?: (layer: Layer, li: number, act: Act, ai: number) => boolean;
  /** Refusing a main-line shot leaves its inserts where they are. */
  keep?: (shot: Shot) => boolean;
  skipCollapsedActs?: boolean;
};

type MainLineShot = Pick<Shot, 'id' | 'code'>;
export type MainLineSnapshot = ReadonlyMap<string, readonly MainLineShot[]>;

/** How many anchors one repair changed, by what happened to them. */
export type RepairReport = {
  /** Written as a code, now an id. */
  canonical: number;
  /** Pointed at a shot that left the main line, now at its neighbour. */
  repaired: number;
  cleared: number;
  /** Given to a shot that has just left the main line. */
  adopted: number;
};

type Acts = readonly Act[] | null | undefined;

const layersOf = (act: Act): Layer[] => act.layers ?? [];
const shotsOf = (layer: Layer | undefined): Shot[] => layer?.shots ?? [];
const actKey = (act: Act, ai: number): string => act.id || `#${ai}`;

/** A shot by its id or, as language models write it, by its code. */
const findNamed = <T extends MainLineShot>(shots: readonly T[], name: string): T | undefined =>
  shots.find(({ id }) => id === name) ?? shots.find(({ code }) => code === name);

export const resolveAnchorId = (mainShots: readonly MainLineShot[], anchor: string | null | undefined): string | null =>
  (anchor && findNamed(mainShots, anchor)?.id) || null;

function actOrder(act: Act, ai: number, { includeLayer, keep }: FilmOrderOptions): FilmOrderEntry[] {
  const taking = layersOf(act)
    .map((layer, li) => ({ layer, li }))
    .filter(({ layer, li }) => includeLayer?.(layer, li, act, ai) ?? true);
  const entries = taking.flatMap(({ layer, li }) =>
    shotsOf(layer).map((shot): FilmOrderEntry => ({ shot, act, ai, layer, li, insert: li > 0, anchorId: null })),
  );
  const kept = (entry: FilmOrderEntry): boolean => keep?.(entry.shot) ?? true;
  if (taking[0]?.li !== 0) return entries.filter(kept);

  const main = entries.filter(({ insert }) => !insert);
  const mainShots = main.map(({ shot }) => shot);
  const behind = new Map<string | null, FilmOrderEntry[]>();
  for (const entry of entries) {
    if (!entry.insert || !kept(entry)) continue;
    entry.anchorId = resolveAnchorId(mainShots, entry.shot.insertAfter);
    const group = behind.get(entry.anchorId);
    if (group) group.push(entry);
    else behind.set(entry.anchorId, [entry]);
  }
  const take = (anchorId: string | null): FilmOrderEntry[] => {
    const group = behind.get(anchorId) ?? [];
    // Old files may hold two shots with one id; the inserts still play once.
    behind.delete(anchorId);
    return group;
  };
  return [...main.flatMap((entry) => [...(kept(entry) ? [entry] : []), ...take(entry.shot.id)]), ...take(null)];
}

export const filmOrder = (acts: Acts, options: FilmOrderOptions = {}): FilmOrderEntry[] =>
  (acts ?? []).flatMap((act, ai) => (options.skipCollapsedActs && act.collapsed ? [] : actOrder(act, ai, options)));

/** Whether a layer holds the backgrounds made for composites. They stand on the board like any shots, but are no part of the film. */
export const isBackgrounds = ({ name, title }: Pick<Layer, 'name' | 'title'>): boolean =>
  asText(name).toUpperCase() === 'BACKGROUNDS' || asText(title).toUpperCase() === 'BG';

/** The shots of the film as the board lists them. */
export const shotsOfFilm = (project: Pick<Project, 'acts'>): Shot[] =>
  shotPlaces(project).flatMap(({ layer, shot }) => (isBackgrounds(layer) ? [] : [shot]));

export const orderedShots = (acts: Acts, options?: FilmOrderOptions): Shot[] =>
  filmOrder(acts, options).map(({ shot }) => shot);

/** Taken before a change that may remove shots from a main line, for `repairAnchors` after it. */
export const snapshotMainLines = (acts: Acts): MainLineSnapshot =>
  new Map(
    (acts ?? []).map((act, ai) => [
      actKey(act, ai),
      shotsOf(layersOf(act)[0]).map(({ id, code }) => ({ id, code: code || '' })),
    ]),
  );

/** Brings every anchor in line with the main lines as they are now, changing the shots in place. */
export function repairAnchors(acts: Acts, before?: MainLineSnapshot | null): RepairReport {
  const report: RepairReport = { canonical: 0, repaired: 0, cleared: 0, adopted: 0 };
  const point = (shot: Shot, anchorId: string, what: keyof RepairReport): void => {
    shot.insertAfter = anchorId;
    report[what]++;
  };

  for (const [ai, act] of (acts ?? []).entries()) {
    const [mainLine, ...insertLayers] = layersOf(act);
    const mainShots = shotsOf(mainLine);
    const live = new Set(mainShots.map(({ id }) => id));
    const old = before?.get(actKey(act, ai)) ?? [];
    const isLive = ({ id }: MainLineShot): boolean => live.has(id);
    const survivorBefore = (gone: MainLineShot): string | undefined =>
      old.slice(0, old.indexOf(gone)).findLast(isLive)?.id;
    const survivorAfter = (gone: MainLineShot): string | undefined => old.slice(old.indexOf(gone)).find(isLive)?.id;

    for (const shot of mainShots) if (shot.insertAfter) point(shot, '', 'cleared');

    for (const shot of insertLayers.flatMap(shotsOf)) {
      const anchorId = resolveAnchorId(mainShots, shot.insertAfter);
      if (anchorId) {
        if (anchorId !== shot.insertAfter) point(shot, anchorId, 'canonical');
      } else if (shot.insertAfter) {
        const gone = findNamed(old, shot.insertAfter);
        const survivor = gone && (survivorBefore(gone) ?? survivorAfter(gone));
        point(shot, survivor ?? '', survivor ? 'repaired' : 'cleared');
      } else if (!live.has(shot.id)) {
        const left = old.find(({ id }) => id === shot.id);
        const predecessor = left && survivorBefore(left);
        if (predecessor) point(shot, predecessor, 'adopted');
      }
    }
  }
  return report;
}
