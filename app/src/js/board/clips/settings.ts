/*
 * Draws the fields with which clips are made and reads them back. `settingFields` gives the
 * pickers for mode and model, with an empty place under them that `showClipSettings` fills for the
 * model chosen. A change of mode redraws the models and then their settings; a change of model
 * redraws the settings alone. The dialog's data carries the length last shown and the length
 * picked from one model to the next, so `showClipSettings` has to read the old fields before it
 * replaces them.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { USUAL_SECONDS } from '../../../../core/lengths.ts';
import { clipLengthFor, type Timed } from '../../../../film/cutting/clipLength.ts';
import { ratioOf } from '../../../../film/shape.ts';
import type { ClipSettings } from '../../../../generation/types.ts';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { topDialog, type Dialog } from '../../common/dialog.ts';
import { showIn } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { options, picker, type Choice } from '../../common/options.ts';
import { modelsFor, modesOf, suggestedFor, type Mode } from './choice.ts';

/** How clips are made: the mode, the model, and whatever that model lets one choose. */

export type Choosing = {
  /**
   * `modelIn` looks the picked key up in this list, so the options have to be drawn from the same
   * one.
   */
  models: readonly VideoModelEntry[];
  timed: Timed;
  /** Tells of the length of a shot that its clip can't have. */
  tellsMinimum: boolean;
  /** The length that the last model was shown with, and the one that its user has picked, for any model that offers it. */
  shownSeconds?: number;
  pickedSeconds?: number;
  /** Called with every model that is chosen. */
  onModel(dialog: Dialog, model: VideoModelEntry): void;
};

const MODES: Readonly<Record<Mode, string>> = Object.freeze({
  t2v: 'Text → Video',
  i2v: 'Image → Video (start frame)',
  ref2v: 'Refs → Video (frame + characters)',
});

/**
 * The field may be absent in spite of the type: which settings are drawn depends on the model.
 * `readSettings` therefore casts the result back to one that can be null.
 */
export const controlOf = ({ element }: Dialog, name: string): HTMLInputElement => element.querySelector(`#vg-${name}`)!;

/**
 * The mode needs a model that can be suggested for it; without one, reading `key` throws.
 */
const modelOptions = (models: readonly VideoModelEntry[], mode: string): Markup =>
  options(modelsFor(models, mode).map(({ key, label }) => [key, label]), suggestedFor(models, mode)!.key);

export const settingFields = (models: readonly VideoModelEntry[], mode: Mode): Markup => html`
  <div class="fields">
    ${picker('vg-mode', 'Mode', options(modesOf(models).map((one) => [one, MODES[one]]), mode), { calls: 'showClipModels' })}
    ${picker('vg-model', 'Model', modelOptions(models, mode), { calls: 'showClipSettings' })}
  </div>
  <div id="vg-settings"></div>`;

const setting = (name: string, label: string, choices: readonly Choice[], chosen: string): Markup =>
  picker(`vg-${name}`, label, options(choices, chosen));

const plain = (values: readonly string[]): Choice[] => values.map((value) => [value, value]);

/**
 * Each picker is drawn where the model has something to choose. The first ratio has an empty
 * value, which `readSettings` turns into undefined, so the model is then sent no ratio.
 */
function settingsOf(model: VideoModelEntry, seconds: number | undefined, { timed, tellsMinimum }: Choosing): Markup {
  const { durations, resolutions, ratios, hasAudio, audioDefault, needsFirstFrame } = model;
  const pickers = [
    ...(durations?.length
      ? [setting('duration', 'Duration', durations.map((length) => [String(length), `${length}s`]), String(seconds))]
      : []),
    ...(resolutions?.length ? [setting('resolution', 'Resolution', plain(resolutions), model.defaultResolution ?? '')] : []),
    ...(ratios?.length ? [setting('ratio', 'Aspect ratio', [['', needsFirstFrame || model.needsRefs ? 'As the still' : 'As the film'], ...plain(ratios.filter(ratioOf))], '')] : []),
    ...(hasAudio ? [setting('audio', 'Native audio', [['on', 'On'], ['off', 'Off']], audioDefault ? 'on' : 'off')] : []),
  ];
  if (!pickers.length) return html`<p class="hint">This model takes no extra options — prompt${needsFirstFrame && ' + start frame'} only.</p>`;
  // Without durations `Math.min` gives Infinity, which no length equals, so the note stays away.
  const isShortest = seconds === Math.min(...(durations ?? []));
  // With a shortest length of 5, a card of 3.2 s counts as 3 and gets the note; one of 4.6 s
  // counts as 5 and doesn't. A duration of 0 falls back to the usual length.
  const card = Math.round(timed.duration || USUAL_SECONDS);
  return html`
    <div class="fields">${pickers}</div>
    ${tellsMinimum && seconds && isShortest && card < seconds && html`<p class="hint warning">Card is ${card}s — this model's minimum is ${seconds}s,
      so ${seconds}s is generated; the final cut trims it back to your ${card}s.</p>`}`;
}

export const modelIn = (dialog: Dialog<Choosing>): VideoModelEntry =>
  dialog.data.models.find(({ key }) => key === controlOf(dialog, 'model').value)!;

export function showClipSettings(dialog = topDialog<Choosing>()!): void {
  const { data } = dialog;
  const model = modelIn(dialog);
  const { duration } = readSettings(dialog);
  // A field that differs from what was shown was changed by the user. Say 5 was shown and 8 is
  // picked: 8 is kept. A model without 8 then shows its own length, which isn't taken for a pick,
  // so 8 returns with the next model that offers it.
  if (duration !== data.shownSeconds) data.pickedSeconds = duration ?? data.pickedSeconds;
  const isOffered = model.durations?.includes(data.pickedSeconds ?? 0);
  data.shownSeconds = isOffered ? data.pickedSeconds : clipLengthFor(model, data.timed);
  showIn(controlOf(dialog, 'settings'), settingsOf(model, data.shownSeconds, data));
  // Comes last, so that the callback finds the new fields in place.
  dialog.data.onModel(dialog, model);
}

/**
 * The models are replaced first, because the settings are drawn for whichever model the picker
 * then holds.
 */
function showClipModels(): void {
  const dialog = topDialog<Choosing>()!;
  showIn(controlOf(dialog, 'model'), modelOptions(dialog.data.models, controlOf(dialog, 'mode').value));
  showClipSettings(dialog);
}

/** What is chosen; a model that doesn't offer something is not told of it. */
export function readSettings(dialog: Dialog): ClipSettings & { modelKey: string } {
  const chosen = (name: string): string | undefined => (controlOf(dialog, name) as HTMLInputElement | null)?.value;
  const [seconds, audio] = [chosen('duration'), chosen('audio')];
  // A missing audio picker gives undefined, which is not the same as false for “off”.
  return {
    modelKey: chosen('model')!,
    duration: seconds ? Number(seconds) : undefined,
    resolution: chosen('resolution'),
    ratio: chosen('ratio') || undefined,
    generateAudio: audio ? audio === 'on' : undefined,
  };
}

// The wrapper passes no argument on, so the topmost dialog is used.
publish({ showClipModels, showClipSettings: () => showClipSettings() });
