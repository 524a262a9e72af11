/*
 * Draws the dialog for a batch of clips. clipBatchForm leaves the place vg-shots empty; showShots
 * in batch.ts fills it with clipBatchShots and draws the footer again along with it, so that the
 * button and the summary tell the same number. What is shown comes in through the arguments, and
 * no state is kept here.
 */
import { count } from '../../../../core/count.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { clipLengthFor } from '../../../../film/cutting/clipLength.ts';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { option } from '../../common/options.ts';
import { toThumbSrc } from '../media.ts';
import type { BoardShot } from '../state.ts';
import type { Mode } from './choice.ts';
import { settingFields } from './settings.ts';

/**
 * 'shot' is the chosen value for both options, so the dialog begins with lengths per shot. A
 * change calls showClipSettings, and isPerShot compares the value with 'shot', so the two have to
 * agree.
 */
export const clipBatchForm = (models: readonly VideoModelEntry[], mode: Mode, clips: number): Markup => html`
  <div class="batch-form with-picture">
    <div>
      <p class="notice warning">⚠ ${count(clips, 'clip')} generated sequentially. Video is slow — 1–4 min per clip.</p>
      ${settingFields(models, mode)}
      <label class="field"><span>Clip length</span>
        <select class="input" id="vg-length" data-change="showClipSettings">
          ${option('shot', "Per shot — match each shot's length & narration (recommended)", 'shot')}
          ${option('fixed', 'Fixed length for all clips', 'shot')}
        </select>
        <small class="hint">Per-shot uses each card's duration (or its VO/narration length, or its length on the timeline, if longer), clamped
          to the model's range — so clips are long enough and the final cut trims to your timing. Fixed uses the Duration field above for every clip.</small></label>
    </div>
    <div class="batch-shots" id="vg-shots"></div>
  </div>`;

/**
 * The number is at first that of the shots asked for, later that of the shots the model can use.
 * At 0 the button still stands, and startVideoBatch answers the click with a toast.
 */
export const clipBatchFooter = (clips: number): Markup => html`
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button danger" data-click="startVideoBatch">⚠ GENERATE ${count(clips, 'clip').toUpperCase()}</button>`;

/**
 * No model means a fixed length for all clips. lines holds seconds by shot id; an id that is
 * missing counts as 0.
 */
type Measure = { model?: VideoModelEntry; lines: Readonly<Record<string, number>> };

/** All shots, with the lengths of their clips where a model makes them to measure; those that get none step back. */
export function clipBatchShots(shots: readonly BoardShot[], made: readonly BoardShot[], { model, lines }: Measure): Markup {
  // made has to be a part of shots, and to hold the same objects, because includes below compares
  // by identity. With 12 shots and 9 made, 3 are told as skipped.
  const left = shots.length - made.length;
  // Counted among the made ones only: a skipped shot that has a clip costs nothing again.
  const again = made.filter(({ video }) => video).length;
  return html`
    <div class="batch-models" role="status">
      <p class="${left > 0 && 'warning'}">${left
        ? `⚠ ${left} shot(s) skipped — no still (i2v/ref2v needs the storyboard frame)`
        : `${made.length} shot(s) get a clip`}</p>
      ${again > 0 && html`<p class="warning">⚠ ${count(again, 'shot')} already ${again === 1 ? 'has' : 'have'} a clip. A new one costs again; the old one stays among the versions.</p>`}
    </div>
    <div class="thumbs">${shots.map((shot) => {
      const isMade = made.includes(shot);
      const length = isMade && model && clipLengthFor(model, { duration: shot.duration, line: lines[shot.id] ?? 0 });
      const address = toThumbSrc(shot);
      return html`
        <figure class="thumb ${!isMade && 'unsent'}">
          ${address ? html`<img alt="" loading="lazy" src="${address}">` : html`<p>${shot.desc}</p>`}
          <span><b>${shot.code}</b> ${length && `${length}s`}</span>
        </figure>`;
    })}</div>`;
}
