import { byId } from '../../common/elements.ts';

/** With less of a frame left, a layer waits for the next: laying it out can take as long as a whole one. */
const ENOUGH_MS = 8;

let waiting = 0;

function prepare(layer: Element): void {
  for (const still of layer.querySelectorAll('img')) {
    // Full stills would fill the memory.
    if (still.hasAttribute('src') && still.getAttribute('src') !== still.dataset.master) still.loading = 'eager';
  }
  // Asking for a size has the browser lay out even what it does not show yet.
  void (layer.lastElementChild as HTMLElement | null)?.offsetWidth;
}

/**
 * Loads the thumbnails and lays out the layers that are out of sight, layer by layer while the page
 * has nothing else to do, so that scrolling finds them ready.
 */
export function prepareAhead(): void {
  cancelIdleCallback(waiting);
  const layers = [...byId('app').querySelectorAll('.shots')];
  const goOn = (idle: IdleDeadline): void => {
    while (layers.length > 0 && idle.timeRemaining() > ENOUGH_MS) prepare(layers.shift()!);
    if (layers.length > 0) waiting = requestIdleCallback(goOn);
  };
  waiting = requestIdleCallback(goOn);
}
