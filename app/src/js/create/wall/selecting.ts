/*
 * Keeps the selection of the wall, which lives in `W.open` and is shared with the keys and the
 * operations on shots. Clicks and keys change the set and then have the marks redrawn. A press on
 * a card is handed to `drag`: the first move settles what is being dragged, further moves look for
 * a target, and the release passes that target to `sbMoveTo`.
 */
import { cancelDrag, drag } from '../../common/dragging.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { pointerInStage } from '../stage.ts';
import { S } from '../state.ts';
import { cardOf, scrolled, showMarks } from './drawing.ts';
import { sbMoveTo } from './editing.ts';
import { W, type Wall } from './state.ts';

/** What is selected on the wall, by clicks and keys, and how it is dragged behind another shot. */

/** So far the pointer moves before a press becomes a drag. */
const SB_DRAG_MIN = 6;
/** This close to the edge, a drag moves the wall, and by so much. */
const EDGE = 70;
const SCROLL_BY = 26;

/**
 * The ends are sorted, so a range works in both directions: from the fourth card to the second it
 * gives cards two to four. A missing end is -1 and sorts first, so one test covers both.
 */
function rangeTo({ order, last }: Wall, id: string): readonly string[] | undefined {
  const ends = [order.indexOf(last ?? ''), order.indexOf(id)].sort((a, b) => a - b);
  return ends[0]! < 0 ? undefined : order.slice(ends[0], ends[1]! + 1);
}

/**
 * A range only adds, and leaves `last` alone, so several shift clicks in a row measure from the
 * same card. Without a range the card is toggled.
 */
function sbPick(id: string, { shiftKey }: MouseEvent): void {
  const wall = W.open!;
  const range = shiftKey ? rangeTo(wall, id) : undefined;
  if (range) for (const one of range) wall.sel.add(one);
  else {
    if (!wall.sel.delete(id)) wall.sel.add(id);
    wall.last = id;
  }
  showMarks(range ?? [id]);
}

function select(ids: readonly string[]): void {
  W.open!.sel = new Set(ids);
  showMarks();
}

const cardAt = ({ clientX, clientY }: MouseEvent): HTMLElement | null =>
  document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>('#sb-inner .card') ?? null;

/** A shot of the main line that stays where it is. */
function targetAt(event: MouseEvent): HTMLElement | null {
  const card = cardAt(event);
  const id = card?.dataset.sid ?? '';
  // The first layer of an act is its main line, so an insert with a card of its own is no target.
  const isMain = S.project!.acts.some(({ layers }) => layers[0]?.shots.some((shot) => shot.id === id));
  return isMain && !W.open!.sel.has(id) ? card : null;
}

function scrollNearEdge({ clientY }: MouseEvent): void {
  const area = scrolled();
  const { top, bottom } = area.getBoundingClientRect();
  if (clientY < top + EDGE) area.scrollTop -= SCROLL_BY;
  else if (clientY > bottom - EDGE) area.scrollTop += SCROLL_BY;
}

/** The release at the end of a drag also counts as a click on whatever lies there. */
function dropClick(): void {
  const watch = new AbortController();
  addEventListener('click', (event) => event.stopImmediatePropagation(), { capture: true, signal: watch.signal });
  // The listener goes by itself, or a drag without a click after it would swallow the next real
  // one.
  setTimeout(() => watch.abort());
}

function press(event: PointerEvent): void {
  const id = cardAt(event)?.dataset.sid;
  if (event.button !== 0 || !id) return;
  let label: HTMLElement | undefined;
  let target: string | undefined;

  const aimAt = (card: HTMLElement | null): void => {
    if (target) cardOf(target)?.classList.remove('target');
    target = card?.dataset.sid;
    card?.classList.add('target');
  };
  const cleanUp = (): void => {
    aimAt(null);
    label?.remove();
    byId('sbview').classList.remove('dragging');
  };
  const lift = (): HTMLElement => {
    // Dragging a card outside the selection replaces the selection with that card; dragging a
    // selected one takes all of them.
    if (!W.open!.sel.has(id)) select([id]);
    const made = document.createElement('div');
    made.className = 'drag-label';
    made.textContent = W.open!.sel.size > 1 ? `${W.open!.sel.size} SHOTS` : '1 SHOT';
    byId('panel').append(made);
    byId('sbview').classList.add('dragging');
    return made;
  };

  drag(event, {
    move(at) {
      label ??= lift();
      const { x, y } = pointerInStage(at);
      label.style.translate = `${x + 14}px ${y + 10}px`;
      scrollNearEdge(at);
      aimAt(targetAt(at));
    },
    end(hasMoved) {
      // Has to be read first, because `cleanUp` clears `target`.
      const found = target;
      cleanUp();
      if (hasMoved) dropClick();
      if (found) void sbMoveTo(found);
    },
    cancel: cleanUp,
  }, SB_DRAG_MIN);
}

byId('sbview').addEventListener('pointerdown', press);
addEventListener('blur', cancelDrag);

publish({
  sbPick,
  sbDeselect(ids: readonly string[]) {
    if (W.open) select([...W.open.sel].filter((id) => !ids.includes(id)));
  },
  sbAll: () => select(W.open!.order),
  sbSelectAll: () => select(W.open!.sel.size ? [] : W.open!.order),
});
