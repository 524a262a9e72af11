import { html, type Markup } from '../../../../core/escape.ts';
import { byId } from '../../common/elements.ts';
import { ic } from '../../common/icons.ts';
import { publish } from '../../common/operations.ts';
import { keyHTML } from '../footerKeys.ts';
import { openOverlay } from '../overlays.ts';

/** One of many, chosen in a list of the desk's own: a native one ignores the scale of the stage. */

export type Option<Value = string> = {
  value: Value;
  text: string;
  /** The text is a name that somebody gave. */
  isNamed?: boolean;
};

let open: { choose(index: number): void; leave(): void } | undefined;

const KEYS = { free: { ArrowDown: ['pickStep', 1], ArrowUp: ['pickStep', -1] } } as const;

const rows = (): HTMLElement[] => [...byId('pickbox').querySelectorAll<HTMLElement>('[role=option]')];

export function closePick(): void {
  open?.leave();
  open = undefined;
  byId('pickbox').replaceChildren();
}

const row = <Value>({ value, text, isNamed }: Option<Value>, index: number, current: Value): Markup => html`
  <button data-click="pickChoose" data-a0="n:${index}" role="option" aria-selected="${String(String(value) === String(current))}"
    ${isNamed && html`translate="no"`}>${text}</button>`;

/** With a tip for it, the list has a key that closes it without a choice. */
export function openPick<Value>(
  title: string, options: readonly Option<Value>[], current: Value, onChoice: (value: Value) => void, cancelTip?: string,
): void {
  if (!options.length) return;
  closePick();
  const box = byId('pickbox');
  box.innerHTML = html`<h2>${title}</h2><div>${options.map((option, index) => row(option, index, current))}</div>
    ${cancelTip && html`<footer class="keys">${keyHTML({ label: 'ABBRECHEN', icon: 'x', act: 'closeOverlay', tip: cancelTip })}</footer>`}`.toString();
  const choose = (index: number): void => {
    closePick();
    if (options[index]) onChoice(options[index].value);
  };
  open = { choose, leave: openOverlay({ element: byId('pickbg'), close: closePick, keys: KEYS }) };
  const chosen = rows().find((option) => option.ariaSelected === 'true') ?? rows()[0]!;
  chosen.scrollIntoView({ block: 'center' });
  chosen.focus();
}

/** Gives the next or the previous option the keys. */
function pickStep(by: number): void {
  const options = rows();
  options[options.indexOf(document.activeElement as HTMLElement) + by]?.focus();
}

/** A closed field that opens such a list. */
export const pickHTML = (id: string, text: string, opener: string): Markup =>
  html`<button class="input pick" id="${id}" data-click="${opener}"><span class="cut">${text}</span>${ic('chevron-down')}</button>`;

export const pickLabel = (id: string, text: string): void => void (byId(id).firstElementChild!.textContent = text);

publish({ pickStep, pickChoose: (index: number) => open?.choose(index) });
