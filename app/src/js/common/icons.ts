import { html, type Markup } from '../../../core/escape.ts';
import { ICON_DRAWINGS, type IconName } from './iconDrawings.ts';

const symbols = Object.entries(ICON_DRAWINGS).map(
  ([name, drawing]) => html`<symbol id="ic-${name}" viewBox="0 0 24 24"><path d="${drawing}" /></symbol>`,
);
// Drawn once for the page: a board shows thousands of them.
document.body.insertAdjacentHTML('afterbegin', html`<svg hidden>${symbols}</svg>`.toString());

/** A line icon in the size and colour of the text around it. */
export const ic = (name: IconName, extraClass = ''): Markup =>
  html`<svg class="${`pqi ${extraClass}`.trim()}" aria-hidden="true"><use href="#ic-${name}" /></svg>`;
