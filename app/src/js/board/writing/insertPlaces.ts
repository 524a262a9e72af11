import { asText, folded, valueAt, type Dict } from '../../../../core/values.ts';
import type { InsertsToPlace } from '../../../../ai/types.ts';
import { codesApart } from '../../../../project/codesApart.ts';
import type { BoardAct, BoardShot } from '../state.ts';

/** Where inserts without a place go in the film: behind the main shot that a model names, or spread evenly. */

const DESC_LENGTH = 180;

const nameOf = ({ code }: BoardShot, otherwise: string): string => code || otherwise;

const looseInserts = ({ layers: [mainLine, ...others] }: BoardAct): BoardShot[] =>
  mainLine?.shots.length ? others.flatMap(({ shots }) => shots).filter(({ insertAfter }) => !insertAfter) : [];

/** The keys by which a model knows inserts, by their ids, and the shots that it may name, by act and name. */
export type AskedPlaces = { keys: ReadonlyMap<string, string>; shots: ReadonlyMap<string, string> };

const placeOf = (act: string, name: unknown): string => `${act}-${folded(asText(name))}`;

/** What a model is asked. Shots that share a code, as new ones do, get names of their own in it. */
export function insertsToPlace(acts: readonly BoardAct[]): AskedPlaces & { wishes: InsertsToPlace[] } {
  const keys = new Map<string, string>();
  const shots = new Map<string, string>();
  const wishes = acts.flatMap((act, position) => {
    const inserts = looseInserts(act).map((shot, index) => {
      const key = `${position}-${index}`;
      keys.set(shot.id, key);
      return { key, code: nameOf(shot, 'INSERT'), desc: shot.desc.slice(0, DESC_LENGTH) };
    });
    if (!inserts.length) return [];
    const mainLine = act.layers[0]!.shots;
    const mainShots = mainLine.map((shot) => ({ code: nameOf(shot, 'SHOT'), desc: shot.desc.slice(0, DESC_LENGTH) }));
    codesApart(mainShots, []);
    for (const [index, { id }] of mainLine.entries()) shots.set(placeOf(String(position), mainShots[index]!.code), id);
    return [{ act: position, mainShots, inserts }];
  });
  return { wishes, keys, shots };
}

/** Places the inserts that were asked about and have no place by now; answers how many. */
export function placeInserts(acts: readonly BoardAct[], { keys, shots }: AskedPlaces, map: Dict): number {
  let placed = 0;
  for (const act of acts) {
    const mainShots = act.layers[0]?.shots ?? [];
    const inserts = looseInserts(act).filter(({ id }) => keys.has(id));
    for (const shot of inserts) {
      const key = keys.get(shot.id)!;
      const chosen = shots.get(placeOf(key.split('-')[0]!, valueAt(map, key)));
      shot.insertAfter = mainShots.find(({ id }) => id === chosen)?.id;
    }
    const left = inserts.filter(({ insertAfter }) => !insertAfter);
    for (const [index, shot] of left.entries()) {
      const place = Math.round(((index + 1) * mainShots.length) / (left.length + 1));
      shot.insertAfter = mainShots[Math.max(0, place - 1)]!.id;
    }
    placed += inserts.length;
  }
  return placed;
}
