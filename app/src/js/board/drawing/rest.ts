import { byId } from '../../common/elements.ts';
import { scheduleThumbnails } from '../thumbnails.ts';
import { idle } from './ahead.ts';
import { elementOf, standingElementOf, waitingKeys } from './pieces.ts';
import { holdKeys } from './place.ts';

/** After a change to many cards, those near the window are drawn at once and the rest bit by bit. */

/** How long a slice of the rest may keep the page busy. */
const SLICE_MS = 8;

let lastRest = 0;

/** The browser leaves out what the cards far from the window hold. */
const isNear = (card: Element): boolean =>
  card.querySelector('.card-media')?.checkVisibility({ contentVisibilityAuto: true }) ?? true;

/** Draws the waiting cards in a part of the board, or the one given, as far as they can be seen soon. */
export function drawNear(part: Element): void {
  const near = waitingKeys().filter((key) => {
    const card = standingElementOf(key)!;
    return part.contains(card) && isNear(card);
  });
  near.forEach(elementOf);
}

function drawSlice(): void {
  const end = performance.now() + SLICE_MS;
  for (const key of waitingKeys()) {
    elementOf(key);
    if (performance.now() > end) return;
  }
}

/** While a card is pressed or dragged, the rest waits. */
export async function drawRest(isHeld: () => boolean): Promise<void> {
  const rest = ++lastRest;
  while (waitingKeys().length > 0) {
    await idle();
    if (rest !== lastRest) return;
    if (isHeld()) continue;
    holdKeys(drawSlice);
    // Looking for thumbnails would have all cards drawn in one go.
    scheduleThumbnails();
  }
}

// Tells what comes near, by scrolling or with the keys, before it can be seen.
byId('app').addEventListener('contentvisibilityautostatechange', (event) => {
  const { skipped, target } = event as ContentVisibilityAutoStateChangeEvent;
  if (!skipped && waitingKeys().length > 0) holdKeys(() => drawNear(target as Element));
}, true);
