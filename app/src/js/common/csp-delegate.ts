/**
 * The content policy lets no page run inline scripts or handlers, so that project data from
 * elsewhere never becomes code. Controls name their operation in data attributes instead, and
 * the listeners here call it: markup built at any time works without being wired.
 */
import { api } from './api.ts';
import { dispatcher } from './dispatch.ts';
import { publish } from './operations.ts';
import { toast } from './toast.ts';

const WALKED = [
  'dblclick', 'input', 'change', 'pointerdown', 'keydown', 'contextmenu',
  'dragstart', 'dragover', 'dragenter', 'dragleave', 'drop',
];
const NEAREST = ['error', 'mouseenter', 'mouseleave', 'focus', 'blur', 'load'];

const { walk, nearest } = dispatcher(toast);
const elementOf = ({ target }: Event): Element | null => (target instanceof Element ? target : null);

/** The operation that the last click has called. */
let pressed: string | null | undefined;

document.addEventListener('click', (event) => {
  const operation = elementOf(event)?.closest('[data-click]')?.getAttribute('data-click');
  // The second click of a double one is meant for what the first has hit, and may have taken out of the way.
  if (event.detail > 1 && operation !== pressed) return;
  pressed = operation;
  walk(elementOf(event), event);
});
for (const type of WALKED) document.addEventListener(type, (event) => walk(elementOf(event), event));
for (const type of NEAREST) document.addEventListener(type, (event) => nearest(elementOf(event), event), true);

// Forms group their fields; no page sends one.
document.addEventListener('submit', (event) => event.preventDefault());
// The browser complains of a button that has taken its form off the page.
document.addEventListener('click', (event) => elementOf(event)?.closest('form button') && event.preventDefault());

const byId = (id: string): HTMLElement | null => document.getElementById(id);

publish({
  api,
  zemroHideSelf: (element?: HTMLElement) => element?.style.setProperty('display', 'none'),
  /** Keeps the place of a broken half picture, so that the other half stays a half. */
  zemroHideSelfV: (element?: HTMLElement) => element?.style.setProperty('visibility', 'hidden'),
  zemroRemoveById: (id: string) => byId(id)?.remove(),
  zemroClearField(id: string) {
    const field = byId(id);
    if (field) (field as HTMLInputElement).value = '';
  },
  zemroMirrorVal(element: HTMLInputElement | undefined, id: string) {
    const readOut = byId(id);
    if (element && readOut) readOut.textContent = element.value;
  },
  zemroNoop: () => undefined,
  zemroSetStyle: (element: HTMLElement | undefined, property: string, value: string) =>
    element && Object.assign(element.style, { [property]: value }),
  zemroSelectSelf: (element?: HTMLInputElement) => element?.select(),
  zemroAddClass: (element: Element | undefined, name: string) => element?.classList.add(name),
  zemroRemoveClass: (element: Element | undefined, name: string) => element?.classList.remove(name),
});

type InlineHandler = { element: Element; attribute: string; text: string };

/** For a developer at the console: the inline handlers in the page, which never run. */
function audit(): InlineHandler[] {
  const found = [...document.querySelectorAll('*')].flatMap((element) =>
    [...element.attributes]
      .filter(({ name }) => name.startsWith('on'))
      .map(({ name, value }) => ({ element, attribute: name, text: value })),
  );
  if (found.length) console.warn(`[csp-delegate] ${found.length} residual inline handler(s):`, found);
  else console.log('[csp-delegate] OK — no residual inline handlers in the live DOM.');
  return found;
}

Object.defineProperty(window, '__cspAudit', { value: audit });
