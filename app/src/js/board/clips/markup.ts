/*
 * Draws the dialog for one clip and shows which pictures the model is given. clipForm leaves
 * vg-pictures empty, and showPictures in index.ts fills it with clipPictures, again when the model
 * changes. There the model's mode decides which notes appear, and the ClipSending which pictures
 * are drawn as sent, so both have to belong to the same shot and model.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { endFrameOf } from '../../../../film/endFrame.ts';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { ic } from '../../common/icons.ts';
import { toSrc } from '../media.ts';
import type { BoardShot } from '../state.ts';
import type { Mode } from './choice.ts';
import type { ClipSending } from './sending.ts';
import { settingFields } from './settings.ts';

/**
 * Promises what writeMotion does: it sends no notes for an untouched field and the typed text
 * otherwise.
 */
const AUTO =
  'Auto-Prompt: leave the field untouched → Claude looks at the shot image and writes the motion. Or type rough notes in any ' +
  'language → Claude turns them into a polished English motion prompt.';

/**
 * The prompt is the film's own text for the shot. Its id, vg-prompt, is also the selector in
 * WORDS, so the two have to change together.
 */
export const clipForm = (models: readonly VideoModelEntry[], mode: Mode, prompt: string): Markup => html`
  <div class="clip-form with-picture">
    <div>
      ${settingFields(models, mode)}
      <div class="field">
        <div class="with-button">
          <label class="label" for="vg-prompt">Prompt — describe the MOTION / camera move</label>
          <button class="button" data-click="writeMotion" data-a0="@t" data-tip="${AUTO}">${ic('sparkles')} Auto</button>
        </div>
        <textarea class="input" id="vg-prompt" rows="7" autofocus>${prompt}</textarea>
        <small class="hint">✨ Auto: untouched field → motion written from the image · your rough notes (DE/EN) → polished prompt</small>
      </div>
    </div>
    <div id="vg-pictures"></div>
  </div>`;

/**
 * Progress is written on the first button with the class accent in the foot of the dialog, so no
 * other button may carry it before this one.
 */
export const clipFooter = (): Markup => html`
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button accent" data-click="generateClip">${ic('film')} GENERATE</button>`;

/**
 * A picture that is not sent is still drawn, with the class unsent and a caption that tells so.
 */
const frame = (address: string, caption: string, isSent: boolean): Markup => html`
  <figure class="${!isSent && 'unsent'}">
    <img class="picture" src="${address}" alt="" data-error="zemroAddClass" data-a0="@t" data-a1="s:broken">
    <figcaption>${caption}</figcaption>
  </figure>`;

/**
 * Shown for the modes that need a still, the same case in which generateClip refuses to start.
 */
const NO_STILL =
  "⚠ This mode uses the shot's storyboard still as the start frame — but this shot has no image yet. Generate the still first, " +
  'or use Text → Video.';

/**
 * Three outcomes: the box when a last frame is sent, a hint when the model could use one but the
 * shot has none, and false when there is nothing to tell, as with t2v.
 */
function lastFrame(shot: BoardShot, { firstLast, mode }: VideoModelEntry, { last }: ClipSending): Markup | false {
  // The box exists only in this case, so code that looks for vg-last has to reckon with null. It
  // is drawn ticked; showPictures takes the tick off again if the user had done so.
  if (last) {
    return html`
      <label class="tick"><input type="checkbox" id="vg-last" checked> First + last frame</label>
      <p class="hint">Both frames selected — the model morphs from the first to the last.</p>`;
  }
  return mode === 'i2v' && firstLast && !endFrameOf(shot) && html`<p class="hint">This model can do a first→last transition. Set an end frame first
    (right-click the shot → “Generate last frame”), then it appears here.</p>`;
}

/**
 * Called for ref2v alone. An empty cast has two reasons, and isTagged tells them apart: characters
 * without photos, or no characters at all.
 */
function castNote(isTagged: boolean, { cast, noRoom }: ClipSending): Markup {
  if (!cast.length) {
    const reason = isTagged ? 'The characters of this shot have no photos' : 'No characters tagged';
    return html`<p class="hint warning">⚠ ${reason}. In Refs → Video only the storyboard frame is used as reference.</p>`;
  }
  // Counted by name, as one character can have several pictures: three pictures of two people read
  // "2 Character(s) — 3 reference(s)".
  const people = new Set(cast.map(({ name }) => name)).size;
  return html`
    <p class="hint">✓ ${people} Character(s) — ${cast.length} reference(s) sent in Refs → Video (frame = image 1).</p>
    ${noRoom.length > 0 && html`<p class="hint warning">⚠ No room for <b>${noRoom.join(', ')}</b>.</p>`}`;
}

/** Everything that the model gets to see; the rest steps back. */
export function clipPictures(shot: BoardShot, model: VideoModelEntry, sending: ClipSending): Markup {
  // still can be false although the shot has one; the first frame then reads "Not sent".
  const { still, last, cast } = sending;
  const isByWords = model.mode === 't2v';
  // The last frame is drawn only beside a first one. It takes srcLast but the same _cv as the
  // still, since toSrc is given both. The notice about a missing still is left out for t2v, which
  // works from words alone.
  return html`
    ${shot.src
      ? html`<div class="clip-frames">
          ${frame(toSrc(shot), still ? 'First frame' : 'Not sent', still)}
          ${last && html`<span>→</span>${frame(toSrc({ src: shot.srcLast, _cv: shot._cv }), 'Last frame', true)}`}
        </div>`
      : !isByWords && html`<p class="notice warning">${NO_STILL}</p>`}
    ${isByWords && html`<p class="hint">Text → Video makes the clip from your words alone.</p>`}
    ${lastFrame(shot, model, sending)}
    ${model.mode === 'ref2v' && castNote(shot.characters.length > 0, sending)}
    ${cast.length > 0 && html`<ul class="thumbs refs">${cast.map(({ path, name }) => html`
      <li class="thumb"><img src="${toSrc(path)}" alt="" decoding="async" data-error="zemroHideSelf" data-a0="@t"><span>${name}</span></li>`)}</ul>`}`;
}
