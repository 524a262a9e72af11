/*
 * Shows and hides a panel that lists the keyboard shortcuts from HOTKEYS. The panel is built on
 * first opening and then stays in the page, where a class alone decides whether it is seen.
 * Opening also registers it as a surface with Escape as its way out, and the function that undoes
 * this is kept until closing. The question mark key switches between the two states.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { isTyping } from '../../common/elements.ts';
import { HOTKEYS } from '../../common/hotkeyList.ts';
import { publish } from '../../common/operations.ts';
import { openSurface } from '../../common/surfaces.ts';

let overlay: HTMLElement | undefined;

const key = (name: string): Markup => html`<kbd class="kbd">${name}</kbd>`;

/** "Ctrl + +" are two keys, and "← / →" two ways. */
const keys = (text: string): Markup[] =>
  text.split(/ ([+/]) /).map((part, index) => (index % 2 ? html`<i> ${part} </i>` : key(part)));

function build(): HTMLElement {
  const made = document.createElement('div');
  made.id = 'pq-keys';
  made.dataset.click = 'closeHotkeys';
  made.dataset.self = '';
  made.innerHTML = html`
    <section class="hotkeys" role="dialog" aria-modal="true" aria-labelledby="hotkeys-title" tabindex="-1">
      <header>
        <h2 id="hotkeys-title">Keyboard Shortcuts</h2>
        <button class="button quiet" data-click="closeHotkeys">CLOSE · ESC</button>
      </header>
      <div class="hotkey-groups">${HOTKEYS.map(
        ({ title, rows }) => html`
          <section>
            <h3>${title}</h3>
            <dl>${rows.map(([label, text]) => html`<div><dt>${label}</dt><dd>${keys(text)}</dd></div>`)}</dl>
          </section>`,
      )}</div>
      <footer>
        Press ${key('?')} anytime to toggle this panel · Full list also in
        <span class="pill">Settings → Keyboard Shortcuts</span>
      </footer>
    </section>`.toString();
  document.body.append(made);
  return made;
}

/**
 * Set exactly as long as the panel is open, so it also tells the key handler which way to switch.
 */
let leave: (() => void) | undefined;

function openHotkeys(): void {
  overlay ??= build();
  overlay.classList.add('show');
  // Opening twice must not register a second surface, since only one function to leave it is kept.
  leave ??= openSurface({ element: overlay, onEscape: closeHotkeys });
}

function closeHotkeys(): void {
  overlay?.classList.remove('show');
  leave?.();
  // Has to be cleared, or the next opening would skip openSurface and the next question mark would
  // close instead of open.
  leave = undefined;
}

document.addEventListener('keydown', (event) => {
  // Shift is not looked at, because many keyboards need it to type a question mark.
  if (event.key !== '?' || event.ctrlKey || event.metaKey || isTyping()) return;
  event.preventDefault();
  if (leave) closeHotkeys();
  else openHotkeys();
});

publish({ openHotkeys, closeHotkeys });
