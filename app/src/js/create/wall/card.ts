/*
 * Builds the markup of one card from a block: still or playing clip, number, label, role and the
 * inserts that follow. Nothing here touches the page; clicks are only named in data attributes.
 * Whether a clip plays depends on `W.clips`, so a card has to be filled anew after that set
 * changes.
 */
import { compactHtml as html, type Markup } from '../../../../core/escape.ts';
import type { FilmOrderEntry } from '../../../../project/film-order.ts';
import { toSrc, toThumb } from '../media.ts';
import { shotName } from '../naming.ts';
import { nameOf } from '../shotNames.ts';
import type { DeskShot } from '../state.ts';
import { T } from '../texts/index.ts';
import type { Block } from './rows.ts';
import { W } from './state.ts';

/**
 * A card of the wall. What is selected is marked on it afterwards, so that a click draws nothing anew. Cards come in the
 * language of the desk: translated on the page, they would be laid out twice.
 */

const LONGEST_LABEL = 30;

/** Whether the card plays the clip; one without a still has nothing else to show. */
export const showsClip = ({ id, src, video }: DeskShot): boolean => video !== '' && (!src || W.clips.has(id));

function picture(shot: DeskShot): Markup {
  const thumb = toThumb(shot);
  // Asked first, because a shot with a clip but no still would otherwise end up as an empty field.
  if (showsClip(shot)) {
    // Muted, since browsers hold back clips that would start by themselves with sound.
    return html`<video src="${toSrc(shot.video)}" ${thumb && html`poster="${thumb}"`} autoplay loop muted playsinline data-click="" data-stop></video>`;
  }
  // The clock stands for a shot without a still; one that has a still but no thumb gets a bare
  // field.
  return thumb ? html`<img src="${thumb}" alt="" loading="lazy" draggable="false" data-error="deskPictureMissing" data-a0="@t">` : html`<span class="empty ${!shot.src && 'glyph i-clock'}"></span>`;
}

/**
 * Drawn only for shots that have both media. Both buttons take their state from `showsClip`, so
 * exactly one of them is pressed.
 */
function stillOrClip(shot: DeskShot): Markup {
  const part = (act: string, tip: string, icon: 'image' | 'play', isOn: boolean): Markup => html`
    <button class="glyph i-${icon}" data-click="${act}" data-a0="s:${shot.id}" data-tip="${T(tip)}" aria-label="${T(tip)}" aria-pressed="${String(isOn)}"></button>`;
  return html`
    <span class="switch" data-click="" data-dblclick="" data-stop>
      ${part('sbShowImage', 'Das Standbild zeigen', 'image', !showsClip(shot))}
      ${part('sbShowVideo', 'Den Clip hier abspielen', 'play', showsClip(shot))}
    </span>`;
}

function insert({ shot, layer }: FilmOrderEntry): Markup {
  const thumb = toThumb(shot);
  return html`<li title="${shotName(shot)}">${thumb && html`<img src="${thumb}" alt="" loading="lazy" draggable="false">`}${layer.lt || '·'}</li>`;
}

/**
 * A missing anchor outweighs the rest: an orphan is called that even when its main entry is an
 * insert.
 */
const role = ({ main, isOrphan }: Block): string => (isOrphan ? 'OHNE ANKER' : main.insert ? 'INSERT' : 'HAUPTSHOT');

/**
 * `data-sid` is how the wall finds a card again, for its marks and for a double click. The box
 * comes without `aria-checked`, which `showMark` sets once the card is on the page; without a
 * label, the box is announced by the card's number.
 */
export function sbCard(block: Block): Markup {
  const { main, inserts, no, isOrphan } = block;
  const shot: DeskShot = main.shot;
  const label = nameOf(shot, LONGEST_LABEL);
  return html`
    <article class="card ${isOrphan && 'orphan'}" data-sid="${shot.id}" data-click="sbPick" data-a0="s:${shot.id}" data-a1="@e" translate="no">
      ${picture(shot)}
      <span class="no">${no}</span><span class="cut">${label}</span><span class="role">${T(role(block))}</span>
      <button class="box glyph i-check" id="box-${shot.id}" role="checkbox" aria-label="${label || no}"></button>
      ${shot.src && shot.video && stillOrClip(shot)}
      ${inserts.length > 0 && html`<span class="badge glyph i-layers">${inserts.length}</span>`}
      ${shot.video && html`<span class="badge clip glyph i-play" data-tip="${T('Zu diesem Shot gibt es einen Clip')}"></span>`}
      ${inserts.length > 0 && html`<div class="inserts"><p>${T('INSERTS DANACH')}</p><ul>${inserts.map(insert)}</ul></div>`}
    </article>`;
}
