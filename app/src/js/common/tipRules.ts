const GAP = 10;
const MARGIN = 8;

/** A trailing part in brackets names keys: "Undo [Ctrl+Z]". */
export function splitKeys(text: string): { label: string; keys: string } {
  const found = /^([^[]*)\[(.+)\]\s*$/s.exec(text);
  return found ? { label: found[1]!.trimEnd(), keys: found[2]! } : { label: text, keys: '' };
}

type Box = Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'>;

/** Centred above its target; below where the window ends, and never past its sides. The arrow points at the target. */
export function placeTip(target: Box, tip: { width: number; height: number }, windowWidth: number) {
  const above = target.top - tip.height - GAP;
  const place = above < MARGIN ? 'bottom' : 'top';
  const centre = target.left + target.width / 2;
  const left = Math.min(Math.max(MARGIN, centre - tip.width / 2), windowWidth - tip.width - MARGIN);
  return { place, top: place === 'top' ? above : target.bottom + GAP, left, arrow: centre - left } as const;
}
