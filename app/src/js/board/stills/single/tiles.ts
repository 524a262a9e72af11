import { html, type Markup } from '../../../../../core/escape.ts';
import type { Sending } from '../../../../../film/prompts/sending.ts';
import type { Reference } from '../../../../../film/prompts/shotReferences.ts';
import type { Shot } from '../../../../../project/records.ts';
import { ic } from '../../../common/icons.ts';
import { toSrc } from '../../media.ts';

const SHOWS = Object.freeze({ start: 'First frame', moment: 'Same moment', own: '', place: 'Place', person: '' });

const NO_NOTE =
  'This image has no note — the model will not know what it is and will likely ignore it. Click to say what it shows.';

const picture = (path: string): Markup => html`
  <img src="${toSrc(path)}" alt="" decoding="async" data-error="missReference" data-a0="s:${path}">`;

function ownTile({ id, refNotes = {} }: Shot, path: string, index: number, { sent, lost }: Sending): Markup {
  const note = refNotes[path]?.trim();
  const isSent = sent.some((one) => one.path === path);
  return html`
    <li class="thumb ${!isSent && 'unsent'}" ${!isSent && html`data-tip="Not sent"`}>
      ${lost.includes(path) ? html`${ic('image')}<span>Not found</span>` : picture(path)}
      <button class="ref-note ${!note && 'missing'}" title="${note || NO_NOTE}" data-click="editRefNote" data-a0="s:${id}" data-a1="n:${index}">${note ? '✎ note' : '⚠ no note'}</button>
      <button class="ref-remove" title="Remove" data-click="removeShotRef" data-a0="s:${id}" data-a1="n:${index}">×</button>
    </li>`;
}

const otherTile = ({ path, shows, name }: Reference, isSent: boolean): Markup => html`
  <li class="thumb ${!isSent && 'unsent'}" ${!isSent && html`data-tip="Not sent"`}>${picture(path)}<span>${name ?? SHOWS[shows]}</span></li>`;

/** The shot's own references with what can be done to them, and whatever else goes along; what doesn't is dimmed. */
export function refTiles(shot: Shot, sending: Sending): Markup {
  const { sent, noRoom, unpictured } = sending;
  const others = sent.filter(({ path }) => !shot.references.includes(path));
  return html`
    <ul class="thumbs refs">
      ${shot.references.map((path, index) => ownTile(shot, path, index, sending))}
      ${others.map((reference) => otherTile(reference, true))}${noRoom.map((reference) => otherTile(reference, false))}
      ${unpictured.map((name) => html`
        <li class="thumb unsent" data-tip="No photos: the model knows ${name} by the description alone">${ic('user')}<span>${name}</span></li>`)}
    </ul>
    ${shot.references.length === 0 && html`
      <p class="hint">No shot references yet — add images to guide just this shot (needs a REF/edit model).</p>`}`;
}
