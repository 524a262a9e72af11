import { uid } from '../../../../core/ids.ts';
import { keepingInserts, takeShots } from '../../../../project/shotSlots/taking.ts';
import type { BoardAct, BoardLayer, BoardShot } from '../state.ts';

/** How shots, layers and acts change places. Inserts follow the main-line shots they play after. */

/** Puts entries before another entry of the list, or at its end. */
function insertBefore<T extends { id: string }>(list: T[], entries: readonly T[], before?: string): void {
  const place = list.findIndex(({ id }) => id === before);
  list.splice(place < 0 ? list.length : place, 0, ...entries);
}

/** Moves an act or a layer within its list; answers whether it was there. */
export function moveWithin<T extends { id: string }>(list: T[], id: string, before?: string): boolean {
  const place = list.findIndex((entry) => entry.id === id);
  if (place >= 0) insertBefore(list, list.splice(place, 1), before);
  return place >= 0;
}

/**
 * Puts shots into a layer, in the order they had on the board, before one of its shots or at its
 * end. Answers how many inserts were given another main-line shot to play after.
 */
export function moveShots(acts: BoardAct[], ids: ReadonlySet<string>, target: BoardLayer, before?: string): number {
  const isMoved = ({ id }: BoardShot): boolean => ids.has(id);
  const move = (): void => {
    const shots = takeShots({ acts }, isMoved);
    insertBefore(target.shots, shots, before);
  };
  const others = acts.flatMap(({ layers }) => layers).filter((layer) => layer !== target);
  if (!others.some(({ shots }) => shots.some(isMoved))) {
    move();
    return 0;
  }
  const { adopted, repaired } = keepingInserts({ acts }, move);
  return adopted + repaired;
}

/** Answers how many shots are gone, and how many inserts now play after another one. */
export function removeShots(acts: BoardAct[], ids: ReadonlySet<string>): { removed: number; reanchored: number } {
  const { answer, repaired } = keepingInserts({ acts }, () => takeShots({ acts }, ({ id }) => ids.has(id)));
  return { removed: answer.length, reanchored: repaired };
}

/** A copy on an insert layer plays right after the original, or where the original plays. */
function anchorOfCopy(acts: readonly BoardAct[], original: BoardShot, target: BoardLayer): string {
  const layers = acts.find((act) => act.layers.includes(target))?.layers ?? [];
  const home = layers.findIndex(({ shots }) => shots.includes(original));
  if (layers[0] === target || home < 0) return '';
  return home === 0 ? original.id : (original.insertAfter ?? '');
}

/**
 * The moments that are copied whole, with those that their copies are: tied to its original's picture, a copy could
 * never become another moment. A copy of some of its angles is one more of them.
 */
function newMoments(acts: readonly BoardAct[], originals: readonly BoardShot[]): Map<string | undefined, string> {
  const all = acts.flatMap(({ layers }) => layers.flatMap(({ shots }) => shots));
  const others = new Set(all.filter((shot) => !originals.includes(shot)).map(({ beatId }) => beatId));
  const copied = new Set(originals.map(({ beatId }) => beatId));
  return new Map([...copied].filter((beatId) => beatId && !others.has(beatId)).map((beatId) => [beatId, uid()]));
}

/** Adds copies at the end of a layer. They share the files of the originals. */
export function copyShots(acts: readonly BoardAct[], originals: readonly BoardShot[], target: BoardLayer): void {
  const moments = newMoments(acts, originals);
  const copies = originals.map((original) => ({
    ...structuredClone(original),
    id: uid(),
    insertAfter: anchorOfCopy(acts, original, target),
    ...(moments.has(original.beatId) && { beatId: moments.get(original.beatId) }),
  }));
  target.shots.push(...copies);
}
