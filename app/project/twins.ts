import type { Act } from './records.ts';

/** Short enough for the edit, whose clips cut the ids of their shots. */
const LONGEST = 34;

function freeId(taken: ReadonlySet<string>, id: string): string {
  let number = 2;
  while (taken.has(`${id.slice(0, LONGEST)}-${number}`)) number++;
  return `${id.slice(0, LONGEST)}-${number}`;
}

/**
 * An old film may hold several shots with one id. The first keeps it, and with it all that refers to
 * it; the others get their own, or what is done to one would befall them all. The new ids follow from
 * the film alone, so that everybody who reads it before it is saved calls its shots the same.
 */
export function separateTwins(acts: readonly Act[]): void {
  const shots = acts.flatMap(({ layers }) => layers.flatMap((layer) => layer.shots));
  const taken = new Set(shots.map(({ id }) => id));
  if (taken.size === shots.length) return;
  const met = new Set<string>();
  for (const { layers } of acts) {
    /** What the main line's shots were called, by which the inserts of their act know them. */
    const anchors = new Map<string, string>();
    for (const [li, layer] of layers.entries()) {
      for (const shot of layer.shots) {
        const { id } = shot;
        if (met.has(id)) {
          shot.id = freeId(taken, id);
          taken.add(shot.id);
        }
        met.add(id);
        if (li === 0 && !anchors.has(id)) anchors.set(id, shot.id);
        const anchor = li > 0 && anchors.get(shot.insertAfter ?? '');
        if (anchor) shot.insertAfter = anchor;
      }
    }
  }
}
