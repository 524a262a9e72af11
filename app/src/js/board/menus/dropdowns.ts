import { html, type Markup } from '../../../../core/escape.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { inStyle } from '../../common/zoom.ts';
import { menuMarkup, type MenuRow } from '../../common/ctxMenu.ts';
import { below } from '../../common/places.ts';

const MARGIN = 6;

/** The menus of the header. Each stands in the page beside its button, where the Tab key finds it. */

type Dropdown = { title?: string; groups: MenuRow[][]; more?: Markup };

export const dropdown = (id: string, { title = '', groups, more }: Dropdown): Markup =>
  html`<div class="dropdown" id="${id}">${menuMarkup(title, groups)}${more}</div>`;

const openMenu = (): HTMLElement | null => document.querySelector('.dropdown.show');

function tellState(menu: HTMLElement, isOpen: boolean): void {
  const trigger = menu.parentElement!;
  trigger.classList.toggle('open', isOpen);
  trigger.querySelector('button')!.ariaExpanded = String(isOpen);
}

function closeMenu(): void {
  const menu = openMenu();
  if (!menu) return;
  // Whoever works with the keys goes on from the menu's button.
  const trigger = menu.parentElement!;
  if (menu.contains(document.activeElement)) trigger.querySelector('button')!.focus();
  menu.classList.remove('show');
  tellState(menu, false);
}

function place(menu: HTMLElement): void {
  const button = menu.parentElement!.getBoundingClientRect();
  const end = menu.closest('.header-group:last-child') ? 'right' : 'left';
  const { left, top } = below(button, end)(menu.getBoundingClientRect(), { width: innerWidth, height: innerHeight });
  Object.assign(menu.style, { left: inStyle(left), top: inStyle(top), maxHeight: inStyle(innerHeight - top - MARGIN) });
}

function toggleMenu(id: string): void {
  const menu = byId(id);
  const wasOpen = menu === openMenu();
  closeMenu();
  if (wasOpen) return;
  menu.classList.add('show');
  tellState(menu, true);
  place(menu);
}

// Before any control hears of the click, since some keep it to themselves.
window.addEventListener(
  'click',
  ({ target }) => {
    // Of what can be ticked in a menu, several may be wanted.
    if (!(target instanceof Element && target.closest('[data-click="toggleMenu"], .dropdown label'))) closeMenu();
  },
  true,
);
window.addEventListener(
  'keydown',
  (event) => {
    if (event.key !== 'Escape' || !openMenu()) return;
    event.stopPropagation();
    closeMenu();
  },
  true,
);
window.addEventListener('resize', closeMenu);

publish({ toggleMenu });
