import { byId, focusAgain, shownOnScreen } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { findShot } from '../lookups.ts';
import { othersWorkArrived } from '../persistence/disk.ts';
import { board, openProject, type BoardAct } from '../state.ts';
import { scheduleThumbnails } from '../thumbnails.ts';
import { renderActs } from './acts.ts';
import { showWork } from './atWork.ts';
import { cardKey, renderCard } from './card.ts';
import { anchorLabels, renumber, renumberActTitles } from './numbering.ts';
import { draw, elementOf, redraw, standingElementOf } from './pieces.ts';
import { drawNear, drawRest } from './rest.ts';
import { invalidateTotals, updateFooter } from './totals.ts';
import { holdKeys } from './place.ts';
import { imgErr } from './touchUps.ts';

const followers: (() => void)[] = [];

/** Names what has to follow every redraw of the whole board, such as drag sorting. */
export const afterRender = (work: () => void): void => void followers.push(work);

let isHeld = false;
let isStale = false;

/** From here on everything on the board stays the element it is, because one of them may be dragged. */
export const holdDrawing = (): void => void (isHeld = true);

/** Draws again once `work` has read from the elements what was dropped where. */
export function resumeDrawing(work: () => void): void {
  isHeld = false;
  work();
  if (isStale) render();
}

/** The same when nothing was dragged: the click that ends the press still has to find its element. */
export function letDrawingGoOn(): void {
  isHeld = false;
  setTimeout(() => isStale && render());
}

/** Cards that fill any window. */
const FIRST_CARDS = 60;

/** The acts at the head of the film that have a window's cards between them. */
function firstActs(acts: readonly BoardAct[]): readonly BoardAct[] {
  let cards = 0;
  const last = acts.findIndex(({ layers, collapsed }) => {
    if (!collapsed) cards += layers.reduce((sum, { shots }) => sum + shots.length, 0);
    return cards >= FIRST_CARDS;
  });
  return last < 0 ? acts : acts.slice(0, last + 1);
}

/** Draws a film that was just opened: the head of a long one is on the screen before the rest is drawn. */
export async function renderOpened(): Promise<void> {
  const { acts } = openProject();
  const first = firstActs(acts);
  drawActs(first);
  if (first.length === acts.length) return;
  await shownOnScreen();
  render();
}

export function render(): void {
  isStale = isHeld;
  if (!isHeld) drawActs(openProject().acts);
}

function drawActs(acts: readonly BoardAct[]): void {
  const project = openProject();
  invalidateTotals();
  renumber(project);
  holdKeys(() => {
    draw(byId('app'), renderActs(acts, anchorLabels(project.acts)));
    drawNear(byId('app'));
  });
  void drawRest(() => isHeld);
  showSelection();
  showWork();
  updateFooter();
  scheduleThumbnails();
  for (const follow of followers) follow();
}

othersWorkArrived.follow(render);

export const cardOf = (shotId: string): Element | undefined => elementOf(cardKey(shotId));

/** Redraws one card after a change to its shot alone; false when it isn't on the board. */
export function patchCard(shotId: string): boolean {
  isStale ||= isHeld;
  if (isHeld) return true;
  const shot = findShot(shotId);
  const control = standingElementOf(cardKey(shotId))?.querySelector<HTMLElement>(':focus-visible')?.dataset.click;
  if (!shot || !redraw(renderCard(shot, anchorLabels(openProject().acts)))) return false;
  showWork();
  const successor = control && cardOf(shotId)!.querySelector<HTMLElement>(`[data-click="${control}"]`);
  if (successor) focusAgain(successor);
  return true;
}

/** Brings into sight what was just added, which on a long board is often below the window. */
export const reveal = (added?: Element | null): void => added?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });

function markSelected(shotId: string): void {
  const card = standingElementOf(cardKey(shotId));
  const selected = board.selection.has(shotId);
  if (!card || card.classList.contains('selected') === selected) return;
  card.classList.toggle('selected', selected);
  card.querySelector<HTMLInputElement>('.card-pick')!.checked = selected;
}

let marked: ReadonlySet<string> = new Set();

/** Marks the selected cards, and no others. */
export function showSelection(): void {
  for (const shotId of [...marked, ...board.selection]) markSelected(shotId);
  marked = new Set(board.selection);
}

function showClip(shotId: string, shown: boolean): void {
  if (shown) board.videoShown.add(shotId);
  else board.videoShown.delete(shotId);
  patchCard(shotId);
}

export const showShotVideo = (shotId: string): void => showClip(shotId, true);
export const showShotImage = (shotId: string): void => showClip(shotId, false);

export const renumberAll = (): void => renumber(openProject());
export const renumberActs = (): void => renumberActTitles(openProject().acts);

// A card shows its controls while it has the focus, which is for the keyboard: the mouse leaves none behind.
document.addEventListener('click', ({ detail }) => {
  if (detail > 0) document.querySelector<HTMLElement>('.card :focus')?.blur();
});

publish({ showShotImage, showShotVideo, imgErr });
