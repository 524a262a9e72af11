/*
 * Builds the markup of dropdown menus and opens, places and closes them. Which menu is open is
 * kept nowhere but in the page, as the class "show", and opening one first closes the other.
 * Clicks, Escape and a resized window close it too.
 */
import { html, type Markup } from '../../../core/escape.ts';
import { byId } from '../common/elements.ts';
import type { IconName } from '../common/iconDrawings.ts';
import { publish } from '../common/operations.ts';
import { inStyle } from '../common/zoom.ts';

/** How far a menu stays from its button and from the edges of the window. */
const GAP = 6;

type More = { keys?: string; tip?: string; argument?: string };

/**
 * An empty argument, tip or key hint leaves its attribute or element out. The icon is either a
 * name, which becomes a class, or markup, which is put inside.
 */
export const entry = (icon: IconName | Markup, label: string, calls: string, { keys, tip, argument }: More = {}): Markup => html`
  <button class="menu-entry ${typeof icon === 'string' && `glyph i-${icon}`}" data-click="${calls}"
    ${argument && html`data-a0="s:${argument}"`} ${tip && html`data-tip="${tip}"`}>
    ${typeof icon !== 'string' && icon}<span>${label}</span>${keys && html`<kbd>${keys}</kbd>`}
  </button>`;

export const divider = html`<hr />`;

export const dropdown = (id: string, heading: string, entries: Markup[], side: '' | 'right' = ''): Markup =>
  html`<div id="${id}" class="dropdown ${side}">${heading && html`<h2>${heading}</h2>`}${entries}</div>`;

const openMenu = (): HTMLElement | null => document.querySelector('.dropdown.show');

function closeMenu(): void {
  const menu = openMenu();
  if (!menu) return;
  // Whoever works with the keys goes on from the menu's button.
  const trigger = menu.parentElement!;
  if (menu.contains(document.activeElement)) trigger.querySelector('button')!.focus();
  menu.classList.remove('show');
  trigger.classList.remove('open');
}

function place(menu: HTMLElement): void {
  const trigger = menu.parentElement!.getBoundingClientRect();
  const { width } = menu.getBoundingClientRect();
  const wanted = menu.classList.contains('right') ? trigger.right - width : trigger.left;
  // In a window 1000 wide, a menu of 300 that wants to start at 800 is moved to 1000 - 6 - 300 =
  // 694. For a menu wider than the window the left gap wins.
  menu.style.left = inStyle(Math.max(GAP, Math.min(wanted, innerWidth - GAP - width)));
  menu.style.top = inStyle(trigger.bottom + GAP);
  menu.style.maxHeight = inStyle(innerHeight - trigger.bottom - 2 * GAP);
}

function toggleMenu(id: string): void {
  const menu = byId(id);
  // Has to be asked before closeMenu, after which no menu counts as open.
  const wasOpen = menu === openMenu();
  closeMenu();
  if (wasOpen) return;
  menu.classList.add('show');
  menu.parentElement!.classList.add('open');
  // Comes after "show", since the width is measured from the menu as it is displayed.
  place(menu);
}

// Before any control hears of the click, since some keep it to themselves.
window.addEventListener(
  'click',
  ({ target }) => {
    // The menu buttons are left to toggleMenu: closed here already, an open menu would look closed
    // to it and open again.
    if (!(target instanceof Element && target.closest('[data-click="toggleMenu"]'))) closeMenu();
  },
  true,
);
window.addEventListener(
  'keydown',
  (event) => {
    if (event.key !== 'Escape' || !openMenu()) return;
    // Escape then closes the menu alone and does not reach what lies beneath it.
    event.stopPropagation();
    closeMenu();
  },
  true,
);
window.addEventListener('resize', closeMenu);

publish({ toggleMenu });
