import { byId, focusAgain } from '../../common/elements.ts';
import { inStyle } from '../../common/zoom.ts';
import { cardKey } from './card.ts';
import { elementOf, standingElementOf } from './pieces.ts';

const topOf = (element: Element): number => element.getBoundingClientRect().top;

/** Keeps an element where it is in the window while everything around it changes; a redraw may replace it. */
export function holdStill(find: () => Element | null | undefined, change: () => void): void {
  const before = find();
  const top = before && topOf(before);
  change();
  const after = find();
  if (top && after) byId('app').scrollTop += parseFloat(inStyle(topOf(after) - top));
}

/** For changes to the size of all cards. At the head of the film it is the head that stays. */
export function holdShots(change: () => void): void {
  const app = byId('app');
  const edge = topOf(app);
  const cards = app.scrollTop === 0 ? [] : [...app.querySelectorAll<HTMLElement>('.card')];
  const shotId = cards.find((card) => topOf(card) > edge)?.dataset.sid;
  holdStill(() => (shotId === undefined ? undefined : elementOf(cardKey(shotId))), change);
}

export function isInSight(shotId: string): boolean {
  const card = standingElementOf(cardKey(shotId))?.getBoundingClientRect();
  return card !== undefined && card.bottom > 0 && card.top < innerHeight && card.left < innerWidth;
}

const cardsNow = (): HTMLElement[] => [...byId('app').querySelectorAll<HTMLElement>('.card')];

/**
 * A change may move or replace the control that has the keys. They go back to it or to its like, and
 * where that is gone to the card that took its place.
 */
export function holdKeys(change: () => void): void {
  const control = document.querySelector<HTMLElement>('#app :focus-visible');
  const owner = control?.closest<HTMLElement>('.card, .layer, .act');
  const place = owner ? cardsNow().findIndex((card) => owner.contains(card)) : -1;
  change();
  if (!control || !owner || control === document.activeElement) return;
  if (control.isConnected) return focusAgain(control);
  const ownerNow = owner.dataset.sid ? elementOf(cardKey(owner.dataset.sid)) : document.getElementById(owner.id);
  const like = [...(ownerNow?.querySelectorAll<HTMLElement>('button, input') ?? [])].find(
    ({ dataset }) => dataset.click === control.dataset.click,
  );
  const cards = cardsNow();
  const successor = like ?? (cards[place] ?? cards.at(-1))?.querySelector('input');
  if (successor) focusAgain(successor);
}
