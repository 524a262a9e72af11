import './csp-delegate.ts';
import { api, send } from './api.ts';
import { nextZoom, zoomStep } from './zoom.ts';

/** Writes what the page has not saved yet; answers whether that settled. */
let flush: () => boolean | Promise<boolean> = () => true;

/** For pages that hold unsaved work: called before the window closes. */
export const beforeClosing = (work: () => Promise<boolean>): void => {
  flush = work;
};

/**
 * What every page owes the window it is shown in. Import it first: its key listeners must see
 * the keys before any other does.
 */

const ZOOM_KEY = 'zemro-zoom-level';

const storedZoom = (): number => Number(localStorage.getItem(ZOOM_KEY)) || 0;

function applyZoom(level: number): void {
  document.documentElement.style.zoom = String(1.2 ** level);
}

/**
 * The window is a browser's: keys that would reload the page, losing the film in its memory, or
 * open a browser's own windows and lists, must do nothing.
 */
const BROWSER_KEYS = new Set(['n', 't', 'p', 's', 'u', 'j', 'h', 'o', 'd', 'g']);

function onKey(event: KeyboardEvent): void {
  const command = event.ctrlKey || event.metaKey;
  const key = event.key.toLowerCase();
  if (event.key === 'F5' || (command && key === 'r')) {
    event.preventDefault();
    event.stopImmediatePropagation();
    return;
  }
  if (event.key === 'F12' || event.key === 'F3' || (command && event.shiftKey && 'ijc'.includes(key))) event.preventDefault();
  if (!command) return;
  if (key === 'q' && !event.repeat) {
    event.preventDefault();
    send({ quit: true });
    return;
  }
  const step = zoomStep(event);
  if (step !== null) {
    event.preventDefault();
    const level = step === 0 ? 0 : nextZoom(storedZoom(), step);
    applyZoom(level);
    localStorage.setItem(ZOOM_KEY, String(level));
  } else if (!event.altKey && BROWSER_KEYS.has(key)) event.preventDefault();
}

/** A link that asks for a window of its own gets the system's browser. */
function onLink(event: MouseEvent): void {
  const link = event.target instanceof Element ? event.target.closest('a[target]') : null;
  if (!(link instanceof HTMLAnchorElement)) return;
  event.preventDefault();
  void api.openExternal(link.href);
}

/**
 * Pages change only through the main process. What else would lead away from one is stopped
 * here, before Chromium takes it for the window being closed.
 */
function onNavigate(event: NavigateEvent): void {
  if (event.hashChange) return;
  event.preventDefault();
  const { destination } = event;
  if (/^https?:/.test(destination.url) && new URL(destination.url).origin !== location.origin) {
    void api.openExternal(destination.url);
  }
}

/** What nobody takes must not replace the page. Words may still be dragged into fields. */
function refuseDrag(event: DragEvent): void {
  const { dataTransfer, defaultPrevented, target } = event;
  const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
  if (defaultPrevented || !dataTransfer || (isField && !dataTransfer.types.includes('Files'))) return;
  event.preventDefault();
  dataTransfer.dropEffect = 'none';
}

window.addEventListener('keydown', onKey, true);
window.addEventListener('click', onLink);
navigation.addEventListener('navigate', onNavigate);
window.addEventListener('dragover', refuseDrag);
window.addEventListener('drop', refuseDrag);
// Has the window ask before it closes, so that the last save can settle.
window.addEventListener('beforeunload', (event) => event.preventDefault());
window.open = (url) => {
  if (url) void api.openExternal(String(url));
  return null;
};
document.addEventListener('securitypolicyviolation', ({ blockedURI }) => {
  if (/^(https?|wss?):/.test(blockedURI)) send({ blocked: blockedURI });
});
api.onFlushSave(() => {
  void Promise.resolve()
    .then(() => flush())
    .then(api.flushSaveDone, () => api.flushSaveDone(false));
});
applyZoom(storedZoom());
Object.defineProperty(window, 'api', { value: api });
