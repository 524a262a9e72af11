import type { Flushed } from '../../../bridge/wire.ts';
import './csp-delegate.ts';
import { api, send } from './api.ts';
import { TEXT_FIELDS } from './elements.ts';
import { isBrowserKey, isCommand } from './keys.ts';
import { nextZoom, zoomStep } from './zoom.ts';

/** Writes what the page has not saved yet. */
let flush: () => Flushed | Promise<Flushed> = () => true;

/** For pages that hold unsaved work: called before the window closes. */
export const beforeClosing = (work: () => Promise<Flushed>): void => {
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

function onKey(event: KeyboardEvent): void {
  // A reload would lose the film in the page's memory.
  if (event.key === 'F5' || isCommand(event, 'r')) {
    event.preventDefault();
    event.stopImmediatePropagation();
    return;
  }
  if (isBrowserKey(event)) event.preventDefault();
  if (!event.ctrlKey && !event.metaKey) return;
  if (isCommand(event, 'q') && !event.repeat) send({ quit: true });
  const step = zoomStep(event);
  if (step === null) return;
  event.preventDefault();
  const level = step === 0 ? 0 : nextZoom(storedZoom(), step);
  applyZoom(level);
  localStorage.setItem(ZOOM_KEY, String(level));
}

/** The browser's own zoom, by Ctrl and the wheel, would last and could not be undone by the keys here. */
const refuseZoom = (event: Event): void => event.preventDefault();

/** Listened for only while Ctrl is down: the browser waits for such a listener before it scrolls. */
function guardWheel(event: Event): void {
  if (event instanceof KeyboardEvent && event.key !== 'Control') return;
  if (event.type === 'keydown') window.addEventListener('wheel', refuseZoom, { passive: false });
  else window.removeEventListener('wheel', refuseZoom);
}

/** The browser's menu would reload, print and inspect the page; over a field it cuts, pastes and spells. */
function onMenu(event: Event): void {
  if (!(event.target instanceof Element && event.target.closest(`${TEXT_FIELDS}, [contenteditable]`))) event.preventDefault();
}

const SMALLEST = Object.freeze({ width: 900, height: 600 });
let settled: ReturnType<typeof setTimeout>;

/** A window drawn smaller than its pages can bear grows again once the hand rests. */
function keepSize(): void {
  clearTimeout(settled);
  settled = setTimeout(() => {
    const width = Math.max(outerWidth, Math.min(SMALLEST.width, screen.availWidth));
    const height = Math.max(outerHeight, Math.min(SMALLEST.height, screen.availHeight));
    if (!document.hidden && (width > outerWidth || height > outerHeight)) resizeTo(width, height);
  }, 200);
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
for (const type of ['keydown', 'keyup', 'blur']) window.addEventListener(type, guardWheel, true);
window.addEventListener('contextmenu', onMenu);
window.addEventListener('resize', keepSize);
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
