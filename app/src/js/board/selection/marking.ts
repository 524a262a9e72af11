import { boardShots } from '../../../../project/boardOrder.ts';
import { callOperation, findOperation, publish } from '../../common/operations.ts';
import { afterRender, showSelection } from '../drawing/index.ts';
import { board, openProject, type BoardShot } from '../state.ts';
import { showCount } from './bar.ts';
import { barStandsBeside, cardWithKeys } from './wayToBar.ts';

/** Where a range begins that ends with the next shot clicked. */
let rangeStart = '';

/** In the order they were marked. A deleted shot keeps its mark, in case it is brought back. */
export function selectedShots(): BoardShot[] {
  const shots = new Map(boardShots(openProject()).map((shot) => [shot.id, shot]));
  return [...board.selection].flatMap((id) => shots.get(id) ?? []);
}

const showNumber = (): void => showCount(selectedShots().length);

export function updateSelectionUI(): void {
  showSelection();
  showNumber();
}

/** Marks these shots and no others. */
export function select(ids: ReadonlySet<string>, last = [...ids].at(-1)): void {
  board.selection = new Set(ids);
  rangeStart = last ?? rangeStart;
  if (rangeStart) barStandsBeside(rangeStart);
  updateSelectionUI();
}

export const clearSelection = (): void => select(new Set(), '');

function selectAllShots(): void {
  if (board.project) select(new Set([...board.selection, ...boardShots(board.project).map(({ id }) => id)]), cardWithKeys());
}

export function toggleSelectShot(shotId: string): void {
  const ids = new Set(board.selection);
  if (ids.delete(shotId)) select(ids, rangeStart);
  else select(ids.add(shotId));
}

/** Marks whatever the board lists between the last shot marked and this one. */
function selectRange(shotId: string): void {
  const order = boardShots(openProject()).map(({ id }) => id);
  const ends = [order.indexOf(rangeStart), order.indexOf(shotId)].sort((a, b) => a - b);
  if (ends[0]! < 0) return toggleSelectShot(shotId);
  select(new Set([...board.selection, ...order.slice(ends[0], ends[1]! + 1)]), shotId);
}

export function handleCardClick(event: MouseEvent, shotId: string): void {
  // The pictures of the timeline fill its cards; elsewhere they are for looking at.
  const isTimeline = board.view === 'timeline';
  if ((event.target as Element).closest(isTimeline ? 'button' : 'button, img')) return;
  const jump = isTimeline && findOperation('animaticJumpTo');
  if (event.shiftKey) selectRange(shotId);
  else if (jump && !event.ctrlKey && !event.metaKey) jump(shotId);
  else toggleSelectShot(shotId);
}

/** Two quick clicks on one of the card's own controls mean that control. */
function handleCardDblClick({ target }: MouseEvent, shotId: string): void {
  if (!(target as Element).closest('button, input')) callOperation('openLightbox', shotId);
}

afterRender(showNumber);
publish({ clearSelection, handleCardClick, handleCardDblClick, selectAllShots, toggleSelectShot });
