import type { Markup } from '../../../core/escape.ts';
import { focusAgain, isTextField } from './elements.ts';

/** A published operation with its arguments. */
export type Call = readonly [name: string, ...args: (string | number | boolean)[]];

/** What keys do, named like `Ctrl+Shift+Z`; those in `free` act only while nobody types. */
export type KeyMap = { always?: Readonly<Record<string, Call>>; free?: Readonly<Record<string, Call>> };

/** Lays a viewer or an editor over the whole window; its label is what a screen reader calls it. */
export function addSheet(className: string, label: string, content: Markup): HTMLElement {
  const sheet = document.createElement('div');
  sheet.className = className;
  sheet.setAttribute('role', 'dialog');
  sheet.setAttribute('aria-modal', 'true');
  sheet.setAttribute('aria-label', label);
  sheet.innerHTML = content.toString();
  document.body.append(sheet);
  return sheet;
}

/** Whatever lies over the whole page: a dialog, the palette, the lightbox, an editor that fills the window. */
type Surface = {
  /** Its outermost element, which is positioned; it is put in front of all that is open. */
  element: HTMLElement;
  /** Mostly closes it. Escape reaches only the uppermost surface. */
  onEscape(): void;
  /** Its own keys, in place of those that save the film and change the view. */
  keys?: KeyMap;
  /** Whether it holds work that is lost when the page goes. */
  isUnsaved?(): boolean;
};

const LOWEST_LAYER = 500;
const STOPS = ['button:enabled', 'input:enabled', 'select:enabled', 'textarea:enabled', 'a[href]', 'summary', '[tabindex="0"]', ':is(audio, video)[controls]'];

const open: Surface[] = [];

export const uppermost = (): Surface | undefined => open.at(-1);

/** Whether something hides the page, which must then stay as it is. */
export const isCovered = (): boolean => open.length > 0;

export const holdsUnsaved = (): boolean => open.some((surface) => surface.isUnsaved?.());

/** A redraw may have put another button in the place of one that had the keys; it may look different while its work is under way. */
function successorOf(control: Element): HTMLElement | undefined {
  const buttons = [...document.querySelectorAll('button')];
  const callOf = ({ dataset: { click, a0, a1, a2 } }: HTMLElement): string => (click ? JSON.stringify([click, a0, a1, a2]) : '');
  const call = control instanceof HTMLElement && callOf(control);
  return buttons.find((other) => other.isEqualNode(control)) ?? buttons.find((other) => call && callOf(other) === call)
    ?? document.getElementById(control.id) ?? undefined;
}

function giveKeysTo(control: Element | null): void {
  const now = control?.isConnected ? control : control && successorOf(control);
  if (now instanceof HTMLElement) focusAgain(now);
  else uppermost()?.element.focus();
}

/** Draws something anew: whatever had the keys there has them afterwards, and writing goes on where it was. */
export function keepingKeys(redraw: () => void): void {
  const before = document.activeElement;
  redraw();
  if (!before || before.isConnected) return;
  giveKeysTo(before);
  const now = document.activeElement;
  if (isTextField(before) && isTextField(now)) now.setSelectionRange(before.selectionStart, before.selectionEnd);
}

/**
 * Gives a surface the keys. Call the answer when it closes: whatever had the keys before has them again.
 */
export function openSurface(surface: Surface): () => void {
  const { element } = surface;
  const opener = document.querySelector(':focus-visible');
  element.style.zIndex = String(LOWEST_LAYER + open.length);
  element.tabIndex = -1;
  open.push(surface);
  element.focus();
  return () => {
    const place = open.indexOf(surface);
    if (place < 0) return;
    const hadKeys = surface === uppermost();
    open.splice(place, 1);
    if (hadKeys) giveKeysTo(opener);
  };
}

/** Tab goes round in a surface: what lies behind it is not to be used. */
function turnRound(event: KeyboardEvent, { element }: Surface): void {
  const { target } = event;
  const isLost = target === document.body || target === element;
  if (!isLost && !element.contains(target as Element)) return;
  const stops = [...element.querySelectorAll<HTMLElement>(STOPS.join())].filter((stop) => stop.checkVisibility());
  const [last, next] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  if (!isLost && target !== last) return;
  event.preventDefault();
  next?.focus();
}

document.addEventListener('keydown', (event) => {
  const surface = uppermost();
  if (!surface || event.isComposing) return;
  if (event.key === 'Tab') turnRound(event, surface);
  if (event.key !== 'Escape') return;
  event.preventDefault();
  // For what lies below, Escape means something else.
  event.stopImmediatePropagation();
  surface.onEscape();
});
