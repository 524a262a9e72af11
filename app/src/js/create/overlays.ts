import { byId } from '../common/elements.ts';
import { publish } from '../common/operations.ts';
import { openSurface, uppermost, type KeyMap } from '../common/surfaces.ts';
import { filmForgotten } from './film.ts';

/** What lies over the desk: the player, a sheet, the wall, the lists of these. Whatever was opened last lies on top. */

type Overlay = {
  /** Within the stage, and hidden until now. */
  element: HTMLElement;
  /** How Escape, or a click on the curtain, closes it. */
  close(): void;
  keys?: KeyMap;
  /** Darkens what lies below it. */
  curtain?: boolean;
  isUnsaved?(): boolean;
};

/** What every layer of the desk leaves to the desk. */
export const UNDO_KEYS: KeyMap['free'] = {
  'Ctrl+z': ['createUndo'],
  'Ctrl+y': ['createRedo'],
  'Ctrl+Shift+Z': ['createRedo'],
};

const open: Overlay[] = [];

/** The curtain hangs right below the uppermost layer that wants one. */
function hangCurtain(): void {
  const above = open.findLast(({ curtain }) => curtain);
  const dim = byId('dim');
  dim.hidden = !above;
  if (above) dim.style.zIndex = above.element.style.zIndex;
}

/** Shows a layer and gives it the keys. Call the answer to take it away. */
export function openOverlay(overlay: Overlay): () => void {
  const { element, close, keys, isUnsaved } = overlay;
  element.hidden = false;
  const leave = openSurface({ element, onEscape: close, isUnsaved, keys: { ...keys, free: { ...UNDO_KEYS, ...keys?.free } } });
  open.push(overlay);
  hangCurtain();
  return () => {
    const place = open.indexOf(overlay);
    if (place < 0) return;
    open.splice(place, 1);
    element.hidden = true;
    hangCurtain();
    leave();
  };
}

export function closeOverlay(): void {
  const top = open.at(-1);
  // A question may lie over it, which has to be answered first.
  if (top && uppermost()?.element === top.element) top.close();
}

export function closeAllOverlays(): void {
  for (const { close } of open.toReversed()) close();
}
/** They belong to the film that was left. */
filmForgotten.follow(closeAllOverlays);

publish({ closeOverlay });
