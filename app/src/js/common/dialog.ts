import { html, type Markup } from '../../../core/escape.ts';
import { focusAgain, TEXT_FIELDS } from './elements.ts';
import { refocus } from './nativeDialogs.ts';
import { publish } from './operations.ts';

/**
 * The page's one dialog. It leaves the document when it closes or is parked, which also stops
 * the sound and clips in it; a parked one keeps everything typed into it.
 */
type Parked = { box: HTMLElement; scroll: number; data: object };

const FIRST_FIELD = `:is(${TEXT_FIELDS}):enabled`;

const backdrop = document.createElement('div');
backdrop.id = 'modal-bg';
backdrop.className = 'modal-bg';
document.body.append(backdrop);

/** Tab goes round in the dialog: what lies behind it is not to be used. */
backdrop.addEventListener('keydown', (event) => {
  if (event.key !== 'Tab') return;
  const stops = [...backdrop.querySelectorAll<HTMLElement>('button:enabled, input:enabled, select:enabled, textarea:enabled')]
    .filter((element) => element.checkVisibility());
  const [from, to] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  const target = event.target as Element;
  if (target !== from && !target.matches('.modal')) return;
  event.preventDefault();
  to?.focus();
});

let parked: Parked[] = [];
let data: object = {};
/** Where the keys were before, for somebody who works without a mouse. */
let opener: Element | null = null;

function returnToOpener(): void {
  if (!opener) return;
  // A redraw may have put an equal control in its place.
  const control = opener.isConnected ? opener : [...document.querySelectorAll('button')].find((other) => other.isEqualNode(opener));
  if (control instanceof HTMLElement) focusAgain(control);
}

export const isModalOpen = (): boolean => backdrop.classList.contains('show');

/** What the open dialog's owner keeps about it; its `onClose` is called when the dialog is closed. */
export const modalData = <T extends object>(): Partial<T> => data;

export const setModalData = (value: object): void => {
  data = value;
};

const scroller = (box: Element): Element => box.querySelector('.modal-body')!;

function dialogBox(title: string | Markup, body: Markup, footer: Markup, size: string): HTMLElement {
  const box = document.createElement('section');
  box.className = `modal ${size}`;
  box.tabIndex = -1;
  box.setAttribute('role', 'dialog');
  box.setAttribute('aria-modal', 'true');
  box.setAttribute('aria-labelledby', 'modal-ttl');
  box.innerHTML = html`
    <header class="modal-head">
      <h2 id="modal-ttl">${title}</h2>
      <button class="button quiet icon" data-click="closeModal" aria-label="Close">✕</button>
    </header>
    <div class="modal-body" id="modal-body">${body}</div>
    <footer class="modal-foot" id="modal-ftr">${footer}</footer>
  `.toString();
  return box;
}

/** Shows a dialog in place of the one on screen, which is gone unless it was parked. */
export function openModal(title: string | Markup, body: Markup, footer: Markup, size: '' | 'wide' | 'max' = ''): void {
  if (!isModalOpen()) {
    parked = [];
    opener = document.querySelector(':focus-visible');
  }
  const box = dialogBox(title, body, footer, size);
  backdrop.replaceChildren(box);
  backdrop.classList.add('show');
  // Not at once: the key that opened the dialog would be typed into it.
  setTimeout(() => {
    const field = box.querySelector<HTMLInputElement | HTMLTextAreaElement>(FIRST_FIELD);
    (field ?? box).focus();
    // As the Tab key does: a name is mostly replaced, a text is not.
    if (field instanceof HTMLInputElement) field.select();
  }, 20);
  refocus();
}

/** Puts the open dialog aside, for one that returns to it. */
export function pushModal(): boolean {
  const box = isModalOpen() && backdrop.querySelector<HTMLElement>('.modal');
  if (!box) return false;
  parked.push({ box, scroll: scroller(box).scrollTop, data });
  box.remove();
  data = {};
  return true;
}

export function popModal(): boolean {
  const last = parked.pop();
  if (!last) return false;
  backdrop.replaceChildren(last.box);
  scroller(last.box).scrollTop = last.scroll;
  data = last.data;
  return true;
}

export function closeModal(): void {
  modalData<{ onClose(): void }>().onClose?.();
  if (!popModal()) {
    backdrop.classList.remove('show');
    backdrop.replaceChildren();
    data = {};
    returnToOpener();
  }
  refocus();
}

/**
 * For pages without other uses for it: Escape closes the dialog, and so does a click beside it,
 * where the page allows it.
 */
export function closeModalEasily(allowed: (by: 'escape' | 'click') => boolean = () => true): void {
  let pressed: EventTarget | null = null;
  backdrop.addEventListener('pointerdown', ({ target }) => (pressed = target));
  // A selection dragged out of a field ends beside the dialog, and is no click there.
  backdrop.addEventListener('click', ({ target }) => {
    if (target === backdrop && pressed === backdrop && allowed('click')) closeModal();
  });
  document.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape' && isModalOpen() && allowed('escape')) closeModal();
  });
}

publish({ closeModal });
