import { boardShots } from '../../../../project/boardOrder.ts';
import { board, openProject, type BoardShot } from '../state.ts';
import { renderAct } from './acts.ts';
import { cardKey, renderCard } from './card.ts';
import { badgeTextFor, renumber, renumberActTitles } from './numbering.ts';
import { draw, redraw } from './pieces.ts';
import { invalidateTotals, updateFooter } from './totals.ts';

export { renumberLayer, reletterLayers } from './numbering.ts';
export { invalidateTotals, updateFooter } from './totals.ts';
export { ASPECT_RATIOS, setAspect, setView } from './views.ts';

const followers: (() => void)[] = [];

/** Names what must follow every redraw of the whole board, such as drag sorting. */
export const afterRender = (work: () => void): void => void followers.push(work);

export function render(): void {
  const project = openProject();
  invalidateTotals();
  renumber(project);
  draw(document.getElementById('app')!, project.acts.map(renderAct));
  updateFooter();
  for (const follow of followers) follow();
}

/** Redraws one card after a change to its shot alone; false when it isn't on the board. */
export function patchCard(shotId: string): boolean {
  const shot = board.project && boardShots(board.project).find(({ id }) => id === shotId);
  return !!shot && redraw(cardKey(shotId), renderCard(shot));
}

/** Rewrites the numbers on the cards of a layer whose order changed. */
export function patchBadges(element: Element, shots: readonly BoardShot[]): void {
  for (const shot of shots) {
    const badge = element.querySelector(`[data-sid="${CSS.escape(shot.id)}"] .badge`);
    if (badge) badge.textContent = badgeTextFor(shot).short;
  }
}

export const renumberAll = (): void => renumber(openProject());

export const renumberActs = (): void => renumberActTitles(openProject().acts);
