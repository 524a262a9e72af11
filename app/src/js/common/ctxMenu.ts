import { html, type Markup } from '../../../core/escape.ts';
import { focusAgain } from './elements.ts';
import { inStyle } from './zoom.ts';
import type { Placing } from './places.ts';

/** Pop-up menus, one at a time. */

export type MenuRow = {
  label: string;
  mark?: Markup | string;
  side?: string | number;
  /** The operation it runs, with the texts given to it. */
  calls: string;
  args?: readonly string[];
  look?: string;
  tip?: string;
  disabled?: boolean;
};

let menu: HTMLElement | undefined;
/** Where the keys were before, for somebody who works without a mouse. */
let opener: HTMLElement | null = null;

function closeCtxMenu(): void {
  const hadFocus = menu?.contains(document.activeElement);
  menu?.remove();
  menu = undefined;
  if (hadFocus && opener) focusAgain(opener);
}

const rowMarkup = ({ label, mark, side, calls, args = [], look, tip, disabled }: MenuRow): Markup => html`
  <button class="ctx-row ${look}" data-click="${calls}" ${args.map((value, index) => html`data-a${index}="s:${value}" `)}
    ${tip && html`data-tip="${tip}"`} ${disabled && html`disabled`}>
    <span class="ctx-mark">${mark}</span><span>${label}</span><span class="ctx-side">${side}</span>
  </button>`;

/** Groups of rows, with a line between them. */
export const menuMarkup = (title: string, groups: readonly (readonly MenuRow[])[]): Markup => html`
  ${title && html`<h2>${title}</h2>`}
  ${groups.map((rows, index) => [index > 0 && html`<hr>`, ...rows.map(rowMarkup)])}`;

export type Menu = { title?: string; groups: MenuRow[][]; placing: Placing; id?: string };

export function openCtxMenu({ title = '', groups, placing, id = '' }: Menu): void {
  closeCtxMenu();
  opener = document.querySelector(':focus-visible');
  menu = document.createElement('div');
  menu.className = 'ctx-menu';
  menu.id = id;
  menu.innerHTML = menuMarkup(title, groups).toString();
  document.body.append(menu);
  const { left, top } = placing(menu.getBoundingClientRect(), { width: innerWidth, height: innerHeight });
  menu.style.left = inStyle(left);
  menu.style.top = inStyle(top);
  if (opener) menu.querySelector('button')?.focus();
}

const isInMenu = ({ target }: Event): boolean => target instanceof Node && Boolean(menu?.contains(target));

// Before the click does anything else: a chosen row may open the next menu.
document.addEventListener('click', (event) => {
  if (!isInMenu(event) || (event.target as Element).closest('.ctx-row')) closeCtxMenu();
}, true);
document.addEventListener('scroll', (event) => !isInMenu(event) && closeCtxMenu(), true);
document.addEventListener('keydown', (event) => {
  if (event.key !== 'Escape' || !menu) return;
  event.stopPropagation();
  closeCtxMenu();
}, true);

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

document.addEventListener('keydown', (event) => {
  const row = event.target instanceof Element && event.target.closest('.ctx-row');
  const step = STEPS[event.key];
  if (!row || !step) return;
  event.preventDefault();
  const rows = [...row.parentElement!.querySelectorAll<HTMLElement>('.ctx-row')];
  rows.at((rows.indexOf(row as HTMLElement) + step) % rows.length)!.focus();
});
window.addEventListener('blur', closeCtxMenu);
window.addEventListener('resize', closeCtxMenu);
