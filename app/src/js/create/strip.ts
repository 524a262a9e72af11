import { html, type Markup } from '../../../core/escape.ts';
import { startOf } from '../../../core/values.ts';
import { byId } from '../common/elements.ts';
import { toThumb } from './media.ts';
import { shotLabel, shotNo } from './naming.ts';
import { showItems } from './shownItems.ts';
import { S } from './state.ts';
import { placeStrip, stretchOf } from './stripPlace.ts';

/** The film as a strip that runs below the windows. */

function frame(index: number): Markup {
  const shot = S.shots[index]!;
  const medium = S.step === 2 ? shot.video : shot.src;
  const picture = toThumb(shot);
  const tip = shot.desc ? `${shotLabel(index)} — ${startOf(shot.desc, 90)}` : shotLabel(index);
  return html`
    <button class="frame ${!medium && 'waiting'}" tabindex="-1" data-click="selShot" data-a0="n:${index}" data-tip="${tip}" translate="no">
      ${picture && html`<img src="${picture}" alt="" loading="lazy" data-error="zemroHideSelfV" data-a0="@t">`}<span>${shotNo(index)}</span>
    </button>`;
}

export function renderStrip(): void {
  const { length } = S.shots;
  byId('striprow').hidden = length === 0;
  const [from, to] = stretchOf(length, S.sel);
  const strip = byId('strip');
  showItems(strip, Array.from({ length: to - from }, (_, place) => frame(from + place)));
  for (const [place, element] of [...strip.children].entries()) element.classList.toggle('current', from + place === S.sel);
  const { offset, caret, start } = placeStrip(length, S.sel, from);
  // Not by properties of our own: every frame would inherit them, and be styled anew.
  strip.style.translate = `${offset}px`;
  strip.style.paddingLeft = `${start}px`;
  byId('caret').style.left = `${caret}px`;
}
