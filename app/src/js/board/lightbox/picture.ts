import { inStyle } from '../../common/zoom.ts';
import { applyGradeToEl, fitEffects } from '../grading/asInFilm.ts';
import { toSrc, toThumbSrc } from '../media.ts';
import type { BoardShot } from '../state.ts';
import { FITTED, held, zoomedAt, type View } from './zoom.ts';

/** The picture in the viewer: how it is loaded, and how the mouse zooms and pushes it. */

const WHEEL_FACTOR = 1.15;
const STEP_EVERY_MS = 80;
/** A hand is never quite still while it clicks. */
const MOVED_FROM = 4;

type Options = {
  area: HTMLElement;
  /** Keeps its size, whatever the shape of the picture in it. */
  frame: HTMLElement;
  /** Tells the zoom in words; without any at the fitted size. */
  tellZoom(text: string): void;
  onMissing(isMissing: boolean): void;
  onStep(direction: 1 | -1): void;
  /** For a click beside the picture. */
  onLeave(): void;
};

export function picturePlace({ area, frame, tellZoom, onMissing, onStep, onLeave }: Options) {
  let image = new Image();
  /** What the grade lays over the picture. */
  let effects = document.createElement('div');
  /** Both of them: layers that were zoomed by themselves would no longer blend with the picture. */
  let graded = document.createElement('div');
  let view = FITTED;
  let shownId = '';
  let steppedAt = 0;

  function look(wanted: View): void {
    view = held(wanted, frame.getBoundingClientRect(), area.getBoundingClientRect());
    graded.style.translate = `${inStyle(view.x)} ${inStyle(view.y)}`;
    graded.style.scale = String(view.scale);
    area.classList.toggle('zoomed', view.scale > 1);
    tellZoom(view.scale > 1 ? `${Math.round(view.scale * 100)}%` : '');
  }

  function zoom({ clientX, clientY }: MouseEvent, factor: number): void {
    const { left, top, width, height } = frame.getBoundingClientRect();
    look(zoomedAt(view, { x: clientX - left - width / 2, y: clientY - top - height / 2 }, factor));
  }

  area.addEventListener('wheel', (event) => {
    event.preventDefault();
    if (event.deltaY === 0) return;
    const isDown = event.deltaY > 0;
    if (event.ctrlKey || event.metaKey) return zoom(event, isDown ? 1 / WHEEL_FACTOR : WHEEL_FACTOR);
    if (event.timeStamp - steppedAt < STEP_EVERY_MS) return;
    steppedAt = event.timeStamp;
    onStep(isDown ? 1 : -1);
  }, { passive: false });

  frame.addEventListener('dblclick', (event) => {
    if (view.scale > 1) look(FITTED);
    else zoom(event, 2);
  });

  let isDrag = false;
  area.addEventListener('pointerdown', (press) => {
    isDrag = false;
    if (view.scale === 1) return;
    const from = view;
    const watch = new AbortController();
    const { signal } = watch;
    const end = (): void => {
      watch.abort();
      area.classList.remove('dragged');
    };
    area.classList.add('dragged');
    document.addEventListener('pointermove', ({ clientX, clientY }) => {
      const [x, y] = [clientX - press.clientX, clientY - press.clientY];
      isDrag ||= Math.hypot(x, y) > MOVED_FROM;
      if (isDrag) look({ ...from, x: from.x + x, y: from.y + y });
    }, { signal });
    document.addEventListener('pointerup', end, { signal });
    document.addEventListener('pointercancel', end, { signal });
  });
  area.addEventListener('click', ({ target }) => {
    if (target === area && !isDrag) onLeave();
  });

  return {
    /** Each shot has an element of its own: what still loads for an earlier one reaches nobody. */
    show(shot: BoardShot): void {
      const address = toSrc(shot);
      const isSameShot = shot.id === shownId;
      shownId = shot.id;
      if (image.isConnected && image.getAttribute('src') === address) {
        if (!isSameShot) look(FITTED);
        return applyGradeToEl(image, effects, shot);
      }
      image = new Image();
      effects = document.createElement('div');
      graded = document.createElement('div');
      graded.className = 'graded-still';
      graded.append(image, effects);
      applyGradeToEl(image, effects, shot);
      fitEffects(image);
      image.draggable = false;
      image.alt = '';
      // The small picture of the card is there at once.
      image.style.background = `url("${CSS.escape(toThumbSrc(shot))}") center / contain no-repeat`;
      image.addEventListener('error', ({ target }) => {
        if (target === image) onMissing(true);
      });
      image.src = address;
      onMissing(false);
      frame.replaceChildren(graded);
      look(FITTED);
    },
    clear: (): void => frame.replaceChildren(),
  };
}
