/*
 * Draws the two dialogs of a rebuild: the form with the base picture on one side and the words on
 * the other, and the preview of the result with its choices. Nothing here acts by itself; buttons
 * and fields name published operations in data-click and data-change and pass their arguments in
 * data-a0 and the following. The ids that begin with “ie-” are how those operations find the
 * controls again, so both sides have to change together.
 */
import { html, type Markup } from '../../../../../core/escape.ts';
import type { ImageModelEntry } from '../../../../../providers/types.ts';
import { ic } from '../../../common/icons.ts';
import { option } from '../../../common/options.ts';
import { toSrc } from '../../media.ts';
import { modelOptions, sizePicker } from '../pickers.ts';
import type { PromptPreset } from './presets.ts';

/**
 * The value is the preset's place in the list that was passed in, and the reader of the choice
 * must index the same list. The empty entry comes first and is the selected one.
 */
export const presetOptions = (presets: readonly PromptPreset[]): Markup => html`
  ${option('', '— preset —', '')}${presets.map(({ name }, index) => option(String(index), name, ''))}`;

type Opened = {
  /** A path or a data address; empty when there is nothing to change yet. */
  base: string;
  /**
   * Where the base comes from, in words; an upload overwrites this text later.
   */
  origin: string;
  instruction: string;
  models: readonly ImageModelEntry[];
  modelKey: string;
  /**
   * The shape that picks the first entry among the model's sizes, as pixels like 1080x1080 or as
   * the film's own size. It is not itself a choice, and the picker keeps it for when the model
   * changes.
   */
  size: string;
  /**
   * Counted without regard to any model's limit. Zero leaves out the tick box and the line about
   * fitting.
   */
  photos: number;
  presets: readonly PromptPreset[];
};

/**
 * The picture and its origin line have ids because an upload exchanges both in place, without
 * drawing the form again.
 */
const basePicture = ({ base, origin }: Opened): Markup => html`
  <div>
    <div class="field">
      <span class="label">Base image to rebuild</span>
      <img class="picture" id="ie-base" src="${toSrc(base)}" alt="">
      <div class="with-button">
        <span class="hint" id="ie-origin">${origin}</span>
        <button class="button" data-click="chooseRebuildBase" data-tip="Upload to rebuild a different image (e.g. one from outside the app).">${ic('image')} UPLOAD IMAGE…</button>
        <input type="file" accept="image/*" hidden data-change="takeRebuildBase" data-a0="@t">
      </div>
    </div>
    <p class="hint"><b>Name the thing you want changed</b> and the model finds it — <i>“make his t-shirt plain bright white, no
      print”</i>. Be concrete about colour and surface: a bare “white” on a shaded shirt reads as already-satisfied and nothing
      happens, and a three-word prompt gets its gaps filled in for you.</p>
  </div>`;

/**
 * Model and tick box call the same operation, since either can change whether the cast photos fit.
 * The line for that warning starts empty and is filled by it. The box begins unticked, so photos
 * are sent only when the user asks for them.
 */
const words = ({ instruction, models, modelKey, size, photos, presets }: Opened): Markup => html`
  <div>
    <label class="field">
      <span>What to change (instruction)</span>
      <textarea class="input" id="ie-instruction" rows="5" autofocus
        placeholder="e.g. Replace the wooden house with a ruined stone castle — keep everything else, the camera and the lighting the same.">${instruction}</textarea>
      <small class="hint">Describe ONLY the change; the model keeps the rest. German is fine. Be specific about what should stay.</small>
    </label>
    <div class="field">
      <label class="label" for="ie-preset" data-tip="Reusable realism/edit snippets — append to your instruction">Prompt presets</label>
      <div class="with-button">
        <select class="input" id="ie-preset">${presetOptions(presets)}</select>
        <button class="button" data-click="appendPreset">＋ Append</button>
        <button class="button" data-click="savePreset">${ic('save')} Save</button>
      </div>
    </div>
    <div class="fields">
      <label class="field whole"><span>Edit model</span>
        <select class="input" id="ie-model" data-change="showRebuild">${modelOptions(models, modelKey)}</select></label>
      ${sizePicker('ie-size', models, modelKey, size)}
    </div>
    ${photos > 0 && html`
      <label class="tick" data-tip="Only for character edits; leave OFF for background/object changes (else the reference can get pasted in)">
        <input type="checkbox" id="ie-cast" data-change="showRebuild"> Also send ${photos} tagged character reference(s)</label>
      <p class="hint" id="ie-fit" role="status"></p>`}
  </div>`;

export const rebuildForm = (opened: Opened): Markup => html`
  <div class="about-picture">${basePicture(opened)}${words(opened)}</div>`;

/**
 * One constant for two moments: the dialog opens with it, and it comes back after a run in place
 * of the cancel button.
 */
export const rebuildFooter = html`
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button accent" data-click="rebuildStill">✎ REBUILD</button>`;

/**
 * One way to use the result. The operation gets shot, path, mode and model in that order, while
 * this function takes the model before the mode; mixing them up would go unnoticed, as all four
 * are strings.
 */
const use = (shotId: string, path: string, model: string, mode: string, label: string, tip: string, look = ''): Markup => html`
  <button class="button ${look}" data-tip="${tip}" data-click="useEditImageResult"
    data-a0="s:${shotId}" data-a1="s:${path}" data-a2="s:${mode}" data-a3="s:${model}">${label}</button>`;

/**
 * Shows the result from its saved path and names the model that made it, which may be known only
 * from the purchase.
 */
export const variantBody = (path: string, model: string): Markup => html`
  <img class="picture variant" src="${toSrc(path)}" alt="The rebuilt image">
  <p class="hint">${model} — preview. Nothing is overwritten; your current image stays in the history either way. Pick where this goes:
    <b>As FIRST frame</b> also moves your current image to the LAST frame (if none is set yet) — a first+last pair in one click.</p>`;

/**
 * The three ways to use the picture differ in their mode alone: last, first or replace. Rebuild
 * again needs just the shot, while Discard also needs the path, to take that one version away.
 */
export const variantFooter = (shotId: string, path: string, model: string): Markup => html`
  <button class="button apart" data-click="rebuildAgain" data-a0="s:${shotId}">↩ Rebuild again</button>
  <button class="button" data-click="discardRebuilt" data-a0="s:${shotId}" data-a1="s:${path}">Discard</button>
  ${use(shotId, path, model, 'last', '✓ As LAST frame', 'Save as the video END frame — your current image stays as the still')}
  ${use(shotId, path, model, 'first', '✓ As FIRST frame', 'Save as the video START frame — keeps your current image as the LAST frame')}
  ${use(shotId, path, model, 'replace', '✓ Use as image', "Make this the shot's still image", 'accent')}`;
