import { byId } from '../../common/elements.ts';
import { cardOf } from '../drawing/index.ts';
import { isInSight } from '../drawing/place.ts';

/**
 * The bar stands at the end of the page, thousands of controls behind the cards it is for. For the Tab
 * key it lies beside the card that was marked last.
 */

let lastMarked = '';

export const barStandsBeside = (shotId: string): void => void (lastMarked = shotId);

const stopsIn = (element: Element): HTMLElement[] =>
  [...element.querySelectorAll<HTMLElement>('button, input')].filter((stop) => stop.checkVisibility());

const cards = (): HTMLElement[] => [...byId('app').querySelectorAll<HTMLElement>('.card')];

const giveKeysTo = (card: Element | undefined): void => card?.querySelector<HTMLElement>('.card-pick')?.focus();

/** For a command that can be given from anywhere: where no card has the keys, the first in sight gets them. */
export function cardWithKeys(): string | undefined {
  const { activeElement } = document;
  const card = activeElement?.closest<HTMLElement>('.card') ?? cards().find(({ dataset }) => isInSight(dataset.sid!));
  if (!card?.contains(activeElement)) giveKeysTo(card);
  return card?.dataset.sid;
}

/** When the bar goes while it has the keys. */
export const returnFromBar = (): void =>
  giveKeysTo(cardOf(lastMarked) ?? cards().find(({ dataset }) => isInSight(dataset.sid!)));

export function leadTabsTo(bar: HTMLElement): void {
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Tab' || !bar.checkVisibility()) return;
    const { target, shiftKey } = event;
    const card = cardOf(lastMarked);
    const from = [bar, card].find((place) => place?.contains(target as Node));
    if (!card || !from || target !== stopsIn(from).at(shiftKey ? 0 : -1)) return;
    event.preventDefault();
    if (from === card) return stopsIn(bar)[0]?.focus();
    const all = cards();
    const next = all.indexOf(card as HTMLElement) + (shiftKey ? -1 : 1);
    giveKeysTo(all[next] ?? card);
  });
}
