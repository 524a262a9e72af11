import { byId } from '../../common/elements.ts';
import { board } from '../state.ts';

/** With less of a frame left, a layer waits for the next: laying it out can take as long as a whole one. */
const ENOUGH_MS = 8;
/** More thumbnails on their way would keep a page of thousands from drawing anything else. */
const AT_ONCE = 24;

let lastRun = 0;

export const idle = (): Promise<void> =>
  new Promise((resolve) => {
    const whenIdle = (deadline: IdleDeadline): void =>
      void (deadline.timeRemaining() > ENOUGH_MS ? resolve() : requestIdleCallback(whenIdle));
    requestIdleCallback(whenIdle);
  });

/** Full stills are left to be loaded in sight: they would fill the memory. */
const isThumbnailToCome = (still: HTMLImageElement): boolean =>
  still.loading === 'lazy' && still.hasAttribute('src') && still.getAttribute('src') !== still.dataset.master;

const load = (still: HTMLImageElement): Promise<void> =>
  new Promise((resolve) => {
    for (const end of ['load', 'error']) still.addEventListener(end, () => resolve(), { once: true });
    if (still.naturalWidth) resolve();
    still.loading = 'eager';
  });

/**
 * Loads the thumbnails and lays out the layers that are out of sight, bit by bit while the page has
 * nothing else to do, so that scrolling finds them ready.
 */
export async function prepareAhead(): Promise<void> {
  const run = ++lastRun;
  for (const layer of byId('app').querySelectorAll('.shots')) {
    const stills = [...layer.querySelectorAll('img')].filter(isThumbnailToCome);
    while (stills.length > 0) {
      await idle();
      if (run !== lastRun) return;
      await Promise.all(stills.splice(0, AT_ONCE).map(load));
    }
    await idle();
    if (run !== lastRun) return;
    layer.classList.toggle('prepared', board.view === 'timeline');
    // Asking for a size has the browser lay out even what it does not show yet.
    void (layer.lastElementChild as HTMLElement | null)?.offsetWidth;
  }
}
