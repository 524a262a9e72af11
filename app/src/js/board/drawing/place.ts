import { byId } from '../../common/elements.ts';
import { inStyle } from '../../common/zoom.ts';
import { cardKey } from './card.ts';
import { elementOf } from './pieces.ts';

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
  const card = elementOf(cardKey(shotId))?.getBoundingClientRect();
  return card !== undefined && card.bottom > 0 && card.top < innerHeight && card.left < innerWidth;
}
