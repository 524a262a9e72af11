import { asText, folded, valueAt, type Dict } from '../../../../core/values.ts';
import type { InsertsToPlace } from '../../../../ai/types.ts';
import type { BoardAct, BoardShot } from '../state.ts';

/** Where inserts without a place go in the film: behind the main shot that a model names, or spread evenly. */

const DESC_LENGTH = 180;

const nameOf = ({ code }: BoardShot, otherwise: string): string => code || otherwise;

const looseInserts = ({ layers: [mainLine, ...others] }: BoardAct): BoardShot[] =>
  mainLine?.shots.length ? others.flatMap(({ shots }) => shots).filter(({ insertAfter }) => !insertAfter) : [];

/** What a model is asked, and the key that it knows each insert by. */
export function insertsToPlace(acts: readonly BoardAct[]): { wishes: InsertsToPlace[]; keys: Map<string, string> } {
  const keys = new Map<string, string>();
  const wishes = acts.flatMap((act, position) => {
    const inserts = looseInserts(act).map((shot, index) => {
      const key = `${position}-${index}`;
      keys.set(shot.id, key);
      return { key, code: nameOf(shot, 'INSERT'), desc: shot.desc.slice(0, DESC_LENGTH) };
    });
    const mainShots = act.layers[0]?.shots.map((shot) => ({ code: nameOf(shot, 'SHOT'), desc: shot.desc.slice(0, DESC_LENGTH) })) ?? [];
    return inserts.length ? [{ act: position, mainShots, inserts }] : [];
  });
  return { wishes, keys };
}

/** Places the inserts that were asked about and have no place by now; answers how many. */
export function placeInserts(acts: readonly BoardAct[], keys: ReadonlyMap<string, string>, map: Dict): number {
  let placed = 0;
  for (const act of acts) {
    const mainShots = act.layers[0]?.shots ?? [];
    const byCode = new Map(mainShots.map((shot) => [folded(nameOf(shot, 'SHOT')), shot.id]));
    const inserts = looseInserts(act).filter(({ id }) => keys.has(id));
    for (const shot of inserts) shot.insertAfter = byCode.get(folded(asText(valueAt(map, keys.get(shot.id)!))));
    const left = inserts.filter(({ insertAfter }) => !insertAfter);
    for (const [index, shot] of left.entries()) {
      const place = Math.round(((index + 1) * mainShots.length) / (left.length + 1));
      shot.insertAfter = mainShots[Math.max(0, place - 1)]!.id;
    }
    placed += inserts.length;
  }
  return placed;
}
