const GAP = 16;

export type Place = 'top' | 'bottom';
type Size = { width: number; height: number };
type Box = Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'>;

/** Where the card of a step stands: on the wanted side of what it tells about, if there is room, and inside the window. */
export function placeCard(target: Box, card: Size, room: Size, place: Place): { left: number; top: number } {
  const above = target.top - card.height - GAP;
  const below = target.bottom + GAP;
  const fitsAbove = above >= GAP;
  const fitsBelow = below + card.height <= room.height - GAP;
  const isAbove = place === 'top' ? fitsAbove : !fitsBelow && fitsAbove;
  const left = target.left + target.width / 2 - card.width / 2;
  const within = (value: number, most: number): number => Math.max(GAP, Math.min(value, most - GAP));
  return { left: within(left, room.width - card.width), top: within(isAbove ? above : below, room.height - card.height) };
}
