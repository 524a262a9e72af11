import { thousandths } from '../../core/rounding.ts';

/** One scene of a clip, in seconds. */
export type Segment = { start: number; duration: number };

/** Nobody cuts so close to the ends. */
const MARGIN = 0.05;

/** The scenes between the cuts of a clip. None is shorter than wished, unless it is the only one. */
export function segmentsBetween(cuts: readonly number[], length: number, shortest: number): Segment[] {
  const starts = [0];
  for (const cut of cuts) {
    const isWithin = cut > MARGIN && cut < length - MARGIN;
    if (isWithin && thousandths(cut - starts.at(-1)!) >= shortest) starts.push(cut);
  }
  if (starts.length > 1 && thousandths(length - starts.at(-1)!) < shortest) starts.pop();
  return starts.map((start, index) => ({ start, duration: (starts[index + 1] ?? length) - start }));
}
