import { toCardSrc, toSrc } from '../media.ts';
import type { BoardShot } from '../state.ts';
import { cardKey } from './card.ts';
import { badgeTextFor } from './numbering.ts';
import { elementOf, forgetLook } from './pieces.ts';

/** Small changes made on the cards as they are, where redrawing them would disturb a drag or the pictures. */

/** Shows the shot's current picture. */
export function showStill(shot: BoardShot): void {
  const image = elementOf(cardKey(shot.id))?.querySelector('img');
  const address = toCardSrc(shot);
  if (!image || !address || image.getAttribute('src') === address) return;
  delete image.dataset.triedMaster;
  image.dataset.master = toSrc(shot);
  image.src = address;
  standIn(image, false);
}

/** Writes new numbers on the cards of a layer whose order has changed. */
export function patchBadges(element: Element, shots: readonly BoardShot[]): void {
  for (const shot of shots) {
    const key = cardKey(shot.id);
    const card = elementOf(key);
    if (!card || !element.contains(card)) continue;
    card.querySelector('.badge')!.textContent = badgeTextFor(shot);
    forgetLook(key);
  }
}

/** Shows or hides the words behind a picture in its place. */
function standIn(media: HTMLElement, shown: boolean): void {
  media.hidden = shown;
  (media.nextElementSibling as HTMLElement).hidden = !shown;
}

/** A picture that doesn't load makes way for its full still, and that one for the words behind it. */
export function imgErr(media: HTMLImageElement | HTMLVideoElement): void {
  const { master, triedMaster } = media.dataset;
  if (!master || triedMaster || media.getAttribute('src') === master) return standIn(media, true);
  media.dataset.triedMaster = '1';
  media.src = master;
}
