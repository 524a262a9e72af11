/** What the dial shows, worked out without a page. */

export const STEPS = Object.freeze([
  { label: 'SKRIPT', angle: -51, tip: 'Skript — Text einlesen und in Shots aufteilen' },
  { label: 'BILDER', angle: -15, tip: 'Bilder — jeden Shot bebildern' },
  { label: 'VIDEO', angle: 15, tip: 'Video — aus den Bildern Bewegung machen' },
  { label: 'EXPORT', angle: 51, tip: 'Export — den fertigen Film ausgeben' },
] as const);

export const EXPORT_STEP = 3;

const MOST_PIPS = 48;
const PIPS_WITHOUT_SHOTS = 4;

export type Pip = 'lit' | 'current' | '';

/** The lamps around the wheel. In a long film each stands for a stretch of shots; exactly one is the current. */
export function pipsOf(shots: number, selected: number): Pip[] {
  if (!shots) return Array<Pip>(PIPS_WITHOUT_SHOTS).fill('');
  const count = Math.min(shots, MOST_PIPS);
  const firstOf = (pip: number): number => Math.round((pip * shots) / count);
  return Array.from({ length: count }, (_, pip) => {
    if (selected >= firstOf(pip + 1)) return 'lit';
    return selected >= firstOf(pip) ? 'current' : '';
  });
}

type Film = { step: number; shots: number; selected: number; stills: number };

/** How far the ring around the wheel is lit, in degrees: the place in the film, and at the end how much of it is there. */
export const fillOf = ({ step, shots, selected, stills }: Film): number =>
  shots && Math.round((360 * (step === EXPORT_STEP ? stills : selected + 1)) / shots);

const NOTCH = 40;

/** Adds up the wheel's ways, which touchpads report in crumbs, and answers how many shots they are worth. */
export function notches() {
  let way = 0;
  return (delta: number): number => {
    way += delta;
    const passed = Math.trunc(way / NOTCH);
    way -= passed * NOTCH;
    return passed;
  };
}
