import { html, type Markup } from '../../../core/escape.ts';
import { byId } from '../common/elements.ts';

type Dialog = {
  name: 'reset' | 'agreement' | 'password';
  title: string;
  body: Markup;
  foot: Markup;
  /** The operation of the closing cross; without one there is no cross. */
  close?: string;
  /** Whether a click beside the box closes it too. */
  closesBeside?: boolean;
};

let shown: Dialog['name'] | null = null;
let opener: Element | null = null;

export const shownDialog = (): Dialog['name'] | null => shown;

/** Shows the page's one dialog. Until it closes, nothing behind it can be reached. */
export function showDialog({ name, title, body, foot, close, closesBeside }: Dialog): void {
  if (!shown) opener = document.activeElement;
  shown = name;
  byId('fit').inert = true;
  byId('dialog').innerHTML = String(html`
    <div class="modal-bg show" data-click="${closesBeside ? close : ''}" data-self>
      <div class="modal" role="dialog" aria-modal="true" aria-labelledby="dialog-title">
        <header class="modal-head">
          <h2 id="dialog-title">${title}</h2>
          ${close && html`<button class="button quiet icon" data-click="${close}" aria-label="Close">✕</button>`}
        </header>
        <div class="modal-body">${body}</div>
        <footer class="modal-foot">${foot}</footer>
      </div>
    </div>`);
}

export function closeDialog(): void {
  shown = null;
  byId('dialog').replaceChildren();
  byId('fit').inert = false;
  if (opener instanceof HTMLElement) opener.focus();
}
