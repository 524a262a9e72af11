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

// On a board of a thousand cards an element for every icon would cost more than the pictures:
// there an icon is a class, drawn by the control's own `glyph`.
const pen = 'fill="none" stroke="black" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round"';
const glyphs = new CSSStyleSheet();
glyphs.replaceSync(
  Object.entries(ICON_DRAWINGS)
    .map(([name, drawing]) => {
      const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" ${pen}><path d="${drawing}"/></svg>`;
      return `.i-${name}{--glyph:url("data:image/svg+xml,${encodeURIComponent(picture)}")}`;
    })
    .join(''),
);
document.adoptedStyleSheets.push(glyphs);
