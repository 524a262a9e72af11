/*
 * A press on a free place starts a drag that lives entirely in the closure of `begin`: the press,
 * the latest mouse position, the measured cards and the pending frame. Mouse moves only note the
 * position and ask for a frame; `draw` then places the box and replaces the selection with what it
 * touches. Releasing the button removes the listeners and the box.
 */
import { byId } from '../../common/elements.ts';
import { inStyle } from '../../common/zoom.ts';
import { board } from '../state.ts';
import { clearSelection, select } from './marking.ts';

/** Marks the shots that a box touches, drawn with the mouse from a free place on the board. */

const MARQUEE_BLOCK = `.card, .add-card, button, input, select, textarea, a, label, [contenteditable], img, video,
  .char-chip, .badge, .thumb-miss, .ctx-menu, .selection-bar, .act-drag, .layer-id-badge`;
const DRAWN_FROM = 5;

type Card = { id: string; box: DOMRect };

const cardsOnBoard = (): Card[] =>
  [...byId('app').querySelectorAll<HTMLElement>('.card')].map((card) => ({
    id: card.dataset.sid!,
    box: card.getBoundingClientRect(),
  }));

const touches = (a: DOMRect, b: DOMRect): boolean =>
  a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;

const isOnScrollbar = ({ target, offsetX, offsetY }: MouseEvent): boolean => {
  // The client size leaves out the scrollbar but not the zoom: at 800 wide and zoom 1.25 the bar
  // begins at an offset of 1000.
  const { clientWidth, clientHeight, currentCSSZoom: zoom } = target as Element;
  return (target as Element).matches('#app, .shots') && (offsetX >= clientWidth * zoom || offsetY >= clientHeight * zoom);
};

function begin(press: MouseEvent): void {
  const target = press.target as Element;
  if (press.button !== 0 || !target.closest('#app') || target.closest(MARQUEE_BLOCK) || isOnScrollbar(press)) return;
  // With a modifier key the earlier marks are kept and added to. `select` puts a new Set in place,
  // so this one stays as it was, and cards the box leaves again lose their mark.
  const before = press.shiftKey || press.ctrlKey || press.metaKey ? board.selection : null;
  const frame = document.createElement('div');
  frame.className = 'marquee-box';
  let cards: Card[] | undefined;
  let latest = press;
  let update = 0;

  function draw(): void {
    update = 0;
    const { clientX: x0, clientY: y0 } = press;
    const { clientX: x1, clientY: y1 } = latest;
    const box = new DOMRect(Math.min(x0, x1), Math.min(y0, y1), Math.abs(x1 - x0), Math.abs(y1 - y0));
    const { left, top, width, height } = box;
    Object.assign(frame.style, { left: inStyle(left), top: inStyle(top), width: inStyle(width), height: inStyle(height) });
    cards ??= cardsOnBoard();
    select(new Set([...(before ?? []), ...cards.filter((card) => touches(card.box, box)).map(({ id }) => id)]));
  }

  function move(event: MouseEvent): void {
    latest = event;
    // The farther axis counts: 4 across and 4 down is still a click, 5 across alone is a drag.
    // Once the box is there, going back near the start doesn't end it.
    const isDrag = Math.max(Math.abs(event.clientX - press.clientX), Math.abs(event.clientY - press.clientY)) >= DRAWN_FROM;
    if (!frame.isConnected && !isDrag) return;
    if (!frame.isConnected) document.body.append(frame);
    // At most one frame is pending, however many moves arrive; `draw` uses the latest.
    update ||= requestAnimationFrame(draw);
  }

  // The wheel turns during a drag as well.
  const measureAnew = (): void => void (cards = undefined);

  const watch = new AbortController();
  const { signal } = watch;
  document.addEventListener('mousemove', move, { signal });
  // Scroll events of inner elements don't bubble, so they are caught on the way down. Cards
  // measured before would lie elsewhere now.
  document.addEventListener('scroll', measureAnew, { signal, capture: true });
  document.addEventListener('mouseup', () => {
    watch.abort();
    // A frame still pending is drawn at once, so the last stretch of the drag counts. A mere click
    // without a modifier key clears the marks.
    if (update) {
      cancelAnimationFrame(update);
      draw();
    } else if (!frame.isConnected && !before) clearSelection();
    frame.remove();
  }, { signal });
}

document.addEventListener('mousedown', begin);
