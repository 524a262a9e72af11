import { html, type Markup } from '../../../core/escape.ts';

/** An element the page's own markup holds. */
export const byId = <T extends HTMLElement = HTMLElement>(id: string): T => document.getElementById(id) as T;

const NOT_TYPED_INTO = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit'];

/** Fields that take text. */
export const TEXT_FIELDS = `textarea, input:not(${NOT_TYPED_INTO.map((type) => `[type='${type}']`).join()})`;

export const isTextField = (element?: Element | null): element is HTMLInputElement | HTMLTextAreaElement => element?.matches(TEXT_FIELDS) ?? false;

/** Stands first in a form: Enter in a field presses the first button. */
export const NO_SUBMIT = html`<button disabled hidden></button>`;

/** Whether the keys belong to a field. */
export function isTyping(): boolean {
  const focused = document.activeElement;
  return focused instanceof HTMLElement && (focused.isContentEditable || focused.matches(`${TEXT_FIELDS}, select`));
}

/** Whether keys are no commands of the page: a field has them, or the conversation with the assistant. */
export const areKeysTaken = (): boolean => isTyping() || Boolean(document.activeElement?.closest('#agent-overlay'));

/** Fills a field as if somebody had typed into it: what goes with it follows. */
export function typeInto(field: HTMLInputElement, value: string): void {
  field.value = value;
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

/** Gives a control the keys it had before. Those of a card are there only while something in the card has them. */
export function focusAgain(control: HTMLElement): void {
  for (const element of [control.closest('.card')?.querySelector('input'), control]) element?.focus({ preventScroll: true });
}

/** Resolves once what was just changed can be seen. A hidden window has no frames to wait for. */
export async function shownOnScreen(): Promise<void> {
  if (!document.hidden) await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}

const shown = new WeakMap<Element, string>();

/** Fills an element unless it shows the same already, so that its pictures and its focus stay while nothing changes. */
export function showIn(element: Element, content: Markup | string): void {
  const text = html`${content}`.toString();
  if (shown.get(element) === text) return;
  shown.set(element, text);
  element.innerHTML = text;
}
