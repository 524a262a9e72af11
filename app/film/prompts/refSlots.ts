/** How many reference pictures reach a model, and whose they are. */

/** Of a model, as far as references go. */
export type TakesRefs = { readonly maxRefs?: number };

export const REF_HARD_CAP = 14;
/** Of a clip, the frame it starts on included. */
export const MOST_CLIP_PICTURES = 9;

export const refCapFor = ({ maxRefs }: TakesRefs): number => Math.min(REF_HARD_CAP, maxRefs || REF_HARD_CAP);

/** Shares the slots between people, whose photos it is given: everybody's first goes before anybody's second. */
export function pickCharacterRefs(photos: readonly (readonly string[])[], cap: number, perCharCap = Infinity): string[] {
  const turns = Math.min(perCharCap, Math.max(0, ...photos.map(({ length }) => length)));
  const inTurn = Array.from({ length: turns }, (_, turn) => photos.flatMap((own) => own[turn] || []));
  return [...new Set(inTurn.flat())].slice(0, cap);
}
