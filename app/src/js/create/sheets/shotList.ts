import { html, type Markup } from '../../../../core/escape.ts';
import { shotLabel, shotName } from '../naming.ts';
import { S, shotIdx } from '../state.ts';

function row(id: string): Markup {
  const index = shotIdx(id);
  return index < 0
    ? html`<li><span>·</span></li>`
    : html`<li><span class="cut">${shotLabel(index)}</span><span class="cut">${shotName(S.shots[index])}</span></li>`;
}

/** The shots that a sheet is about. */
export const sheetShotList = (ids: readonly string[]): Markup => html`<ul class="shot-list" translate="no">${ids.map(row)}</ul>`;
