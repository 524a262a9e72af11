/** Follows the pointer from a press on, with no more than one step for each frame of the screen. */

type Drag = {
  move(event: PointerEvent): void;
  /** `hasMoved` is false for a mere click. */
  end(hasMoved: boolean): void;
  cancel?(): void;
};

const BEGINS_AFTER = 4;

let abandon: (() => void) | undefined;

/** Gives up what is being dragged; answers whether there was anything. */
export function cancelDrag(): boolean {
  const isDragging = Boolean(abandon);
  abandon?.();
  return isDragging;
}

export function drag(press: PointerEvent, { move, end, cancel }: Drag, beginsAfter = BEGINS_AFTER): void {
  const watch = new AbortController();
  const { signal } = watch;
  let latest = press;
  let frame = 0;
  let hasMoved = beginsAfter === 0;

  const step = (): void => {
    frame = 0;
    move(latest);
  };
  const stop = (): void => {
    watch.abort();
    cancelAnimationFrame(frame);
    abandon = undefined;
  };
  const follow = (event: PointerEvent): void => {
    latest = event;
    hasMoved ||= Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) >= beginsAfter;
    if (hasMoved) frame ||= requestAnimationFrame(step);
  };
  abandon?.();
  abandon = () => {
    stop();
    cancel?.();
  };
  document.addEventListener('pointermove', follow, { signal });
  document.addEventListener('pointerup', () => {
    if (frame) step();
    stop();
    end(hasMoved);
  }, { signal });
  document.addEventListener('pointercancel', () => abandon?.(), { signal });
  // The browser would begin a selection, or a drag of a picture.
  press.preventDefault();
}
