/** Where the film strip lies in its rail, in units of the stage. */

const FRAME = 82;
const PITCH = 88;
const RAIL = 1128;
const END_GAP = 12;
const CARET = 12;
/** Frames on each side of the selected one: more than the rail shows, so that the strip can slide. */
const AROUND = 24;

/** The frames that exist, however long the film: from the first up to, without, the last number. */
export const stretchOf = (shots: number, selected: number): [from: number, to: number] => [
  Math.max(0, selected - AROUND),
  Math.min(shots, selected + AROUND + 1),
];

const tenths = (value: number): number => Math.round(value * 10) / 10;

/** A short film stands in the middle; a long one runs under the caret, up to either of its ends. */
export function placeStrip(shots: number, selected: number, from: number) {
  const total = shots * PITCH - (PITCH - FRAME);
  const centre = selected * PITCH + FRAME / 2;
  const offset = total <= RAIL ? (RAIL - total) / 2 : Math.max(RAIL - total - END_GAP, Math.min(END_GAP, RAIL / 2 - centre));
  return { offset: tenths(offset), caret: tenths(offset + centre - CARET / 2), start: from * PITCH };
}
