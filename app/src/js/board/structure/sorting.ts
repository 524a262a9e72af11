import Sortable, { type Options, type SortableEvent } from 'sortablejs';
import { repairAnchors } from '../../../../project/film-order.ts';
import { byId } from '../../common/elements.ts';
import { toast } from '../../common/toast.ts';
import { inStyle } from '../../common/zoom.ts';
import { moveShots, moveWithin } from './arranging.ts';
import {
  afterRender, holdDrawing, letDrawingGoOn, patchBadges, reletterLayers, render, renumberActs, renumberLayer, resumeDrawing,
} from '../drawing/index.ts';
import { edit } from '../edit.ts';
import { pushHistory } from '../history.ts';
import { findLayer } from '../lookups.ts';
import { save } from '../persistence/index.ts';
import { board, openProject, type BoardLayer } from '../state.ts';

/** Acts, layers and cards are put in order with the mouse. */

const NOTE_MS = 6500;

/**
 * The sorter knows nothing of the page's zoom, which would enlarge the moving element and let it run
 * ahead of the pointer. It does respect a scale of the element; half of the zoom undoes the other half.
 */
function keepUnderPointer(): void {
  const { style } = Sortable.ghost!;
  const half = Math.sqrt(document.documentElement.currentCSSZoom);
  for (const side of ['left', 'top', 'width', 'height'] as const) style[side] = inStyle(parseFloat(style[side]));
  style.scale = String(1 / half);
  style.transform = `scale(${half})`;
}

const dropping = (work: (event: SortableEvent) => void) => (event: SortableEvent): void =>
  // What is no longer on the page has no place there that could be read.
  resumeDrawing(() => (event.item.isConnected ? work(event) : render()));

const COMMON: Options = {
  animation: 200,
  // Pointer-driven: the browser's own dragging would take a card's picture instead of the card.
  forceFallback: true,
  fallbackTolerance: 4,
  ghostClass: 'sortable-ghost',
  // From the press on: the sorter moves the element that was pressed, also when another shows the same by then.
  onChoose: holdDrawing,
  onUnchoose: () => void (Sortable.active ?? letDrawingGoOn()),
  onStart: keepUnderPointer,
};

/** The record an element of the board shows, by the id that follows its kind: "act-x", "layer-x", "sw-x". */
const recordId = (element: Element | null | undefined): string => element?.id.replace(/^\w+-/, '') ?? '';

const shotId = (card: Element | null): string => (card as HTMLElement | null)?.dataset.sid ?? '';

function onActDropped({ item, oldDraggableIndex, newDraggableIndex }: SortableEvent): void {
  if (oldDraggableIndex === newDraggableIndex) return;
  edit('Reorder acts', () => {
    moveWithin(openProject().acts, recordId(item), recordId(item.nextElementSibling));
    renumberActs();
  });
}

function onLayerDropped({ item, oldDraggableIndex, newDraggableIndex }: SortableEvent): void {
  const act = openProject().acts.find(({ layers }) => layers.some(({ id }) => id === recordId(item)));
  if (!act || oldDraggableIndex === newDraggableIndex) return render();
  const [mainLine] = act.layers;
  edit('Reorder layers', () => {
    moveWithin(act.layers, recordId(item), recordId(item.nextElementSibling));
    reletterLayers(act);
    repairAnchors([act]);
  });
  if (act.layers[0] !== mainLine) {
    toast('Note: this act\'s main line changed — inserts anchored to the old main layer now play at the act end', NOTE_MS);
  }
}

/** A selected card takes the other selected ones of its layer along. */
function movingWith(id: string, { shots }: BoardLayer): Set<string> {
  const selected = shots.flatMap((shot) => (board.selection.has(shot.id) ? shot.id : []));
  return new Set(selected.includes(id) ? selected : [id]);
}

function onCardDragged({ item, from }: SortableEvent): void {
  keepUnderPointer();
  const layer = findLayer(recordId(from));
  const moving = layer && movingWith(shotId(item), layer);
  moving?.delete(shotId(item));
  for (const card of from.querySelectorAll('.card')) {
    if (moving?.has(shotId(card))) card.classList.add('multi-drag-follow');
  }
}

function onCardDropped({ item, from, to }: SortableEvent): void {
  for (const card of from.querySelectorAll('.multi-drag-follow')) card.classList.remove('multi-drag-follow');
  const [source, target] = [findLayer(recordId(from)), findLayer(recordId(to))];
  const id = shotId(item);
  // Others may have changed the film during the drag.
  if (!target || !source?.shots.some((shot) => shot.id === id)) return render();
  const moving = movingWith(id, source);
  const staying = new Set(target.shots.flatMap((shot) => (moving.has(shot.id) ? [] : shot.id)));
  let next = item.nextElementSibling;
  while (next && !staying.has(shotId(next))) next = next.nextElementSibling;
  const move = (): number => moveShots(openProject().acts, moving, target, shotId(next));
  if (source === target && moving.size === 1) {
    pushHistory('Reorder shot');
    move();
    // The card is in its place already: a long board need not be drawn again for it.
    renumberLayer(target.shots);
    patchBadges(to, target.shots);
    return void save();
  }
  const what = moving.size === 1 ? 'shot' : `${moving.size} shots`;
  const kept = edit(`Move ${what}${source === target ? '' : ' to another layer'}`, move);
  if (kept) toast(`${kept} insert anchor(s) kept in place`);
}

const ACTS: Options = { ...COMMON, draggable: '.act', handle: '.act-drag', onEnd: dropping(onActDropped) };
const LAYERS: Options = { ...COMMON, draggable: '.layer', handle: '.layer-id-badge', onEnd: dropping(onLayerDropped) };
const CARDS: Options = {
  ...COMMON,
  draggable: '.card',
  group: 'shots',
  // Ticking a card and winding its clip are no drags.
  filter: 'input, video',
  preventOnFilter: false,
  delay: 80,
  delayOnTouchOnly: true,
  onStart: onCardDragged,
  onEnd: dropping(onCardDropped),
};

const sorters = new Map<Element, Sortable>();

/** Lets whatever the board shows now be dragged; in the outline of the tree view layers and cards stay where they are. */
function initSortables(): void {
  const app = byId('app');
  const isTree = board.view === 'tree';
  const wanted: [Iterable<HTMLElement>, Options][] = [
    [[app], ACTS],
    [app.querySelectorAll<HTMLElement>('.act-layers'), LAYERS],
    [app.querySelectorAll<HTMLElement>('.shots'), CARDS],
  ];
  for (const [lists, options] of isTree ? [] : wanted) {
    for (const list of lists) if (!sorters.has(list)) sorters.set(list, Sortable.create(list, options));
  }
  for (const [list, sorter] of sorters) {
    if (list !== app) sorter.option('disabled', isTree);
    if (list.isConnected) continue;
    sorter.destroy();
    sorters.delete(list);
  }
}

afterRender(initSortables);
