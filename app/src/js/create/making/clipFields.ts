/*
 * Draws the fields for a clip's model, length, resolution, aspect and sound, and turns what they
 * hold into an order. A `ClipChoice` starts in `usualClip`, is drawn by `clipFields` and then
 * lives as the data of the opened sheet, where the published pick operations read it. A pick that
 * is made ends in `choose`, which changes that object in place and rewrites the labels. The
 * operations need an open sheet that holds such a choice, because `chosen` doesn't check for one.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { clipLengthFor, type Timed } from '../../../../film/cutting/clipLength.ts';
import { ratioOf } from '../../../../film/shape.ts';
import type { ClipSettings } from '../../../../generation/types.ts';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { pickVideoModelKey } from '../models.ts';
import { openedSheet } from '../sheets/frame.ts';
import { openPick, pickHTML, pickLabel } from '../sheets/pickList.ts';
import { S } from '../state.ts';
import { toast } from '../work.ts';
import { durLabel } from './lengths.ts';
import { toggle } from './switches.ts';

/** The model that makes clips, and whatever it lets one choose. */

export type ClipChoice = {
  modelKey: string;
  /** Seconds; 0 leaves it to each shot, or to a model that knows one length only. */
  duration: number;
  /** Whether the user has named that length. */
  isLengthPicked?: boolean;
  /**
   * Empty when the model names no default; the order then leaves it out.
   */
  resolution: string;
  /** Empty: that of the still. */
  ratio: string;
  audio: boolean;
  /** The one shot that the clip is for; none in a batch. */
  readonly shot?: Timed;
};

const vmDef = (key: string): VideoModelEntry | undefined => S.videoModels.find((model) => model.key === key);

/** What a model brings along; a length of another one would be refused. */
function choiceOf(modelKey: string, shot?: Timed, { duration: wish, isLengthPicked }: Partial<ClipChoice> = {}): ClipChoice {
  const model = vmDef(modelKey);
  // A length outlives a change of model only if the user named it and the new model lists it. A
  // picked 8 stays with durations [4, 8]; with [5, 10] it is dropped, and the length counts as not
  // picked again.
  const isKept = isLengthPicked === true && wish !== undefined && model?.durations?.includes(wish) === true;
  // Without a kept length, `clipLengthFor` works one out from the shot, and 0 remains where the
  // model or the shot is absent. Resolution, aspect and sound start afresh, since the former
  // model's values may mean nothing to this one.
  return {
    modelKey,
    duration: isKept ? wish : ((model && shot && clipLengthFor(model, shot)) ?? 0),
    isLengthPicked: isKept,
    resolution: model?.defaultResolution ?? '',
    ratio: '',
    audio: Boolean(model?.hasAudio && model.audioDefault),
  };
}

/**
 * `choiceOf` doesn't return the shot, so it is added here. For the same reason a later change of
 * model leaves the shot in the sheet's data untouched.
 */
export const usualClip = (hasStill: boolean, shot?: Timed): ClipChoice => ({ ...choiceOf(pickVideoModelKey(hasStill), shot), shot });

const MODES: Readonly<Record<VideoModelEntry['mode'], string>> = Object.freeze({
  i2v: 'Dieses Modell nimmt das Bild des Shots als ersten Frame.',
  ref2v: 'Dieses Modell nimmt das Bild und die Fotos der Figuren als Vorlage.',
  t2v: 'Dieses Modell erfindet den Clip aus dem Text — das Bild des Shots bleibt außen vor.',
});

/** The shape of a clip where nobody names one. */
const usualShape = (model?: VideoModelEntry): string => (model?.mode === 't2v' ? 'WIE DER FILM' : 'WIE DAS BILD');

/**
 * The keys are the ids of the pick elements: `clipFields` draws with them and `choose` loops over
 * them, so both have to agree on the names.
 */
const labelsOf = ({ modelKey, duration, resolution, ratio }: ClipChoice): Record<string, string> => {
  const model = vmDef(modelKey);
  return {
    'sh-model': model ? model.label || model.key : 'KEIN MODELL',
    'sh-length': durLabel(model, duration),
    'sh-resolution': resolution || 'MODELLVORGABE',
    'sh-ratio': ratio || (model?.ratios?.length ? usualShape(model) : 'MODELLVORGABE'),
  };
};

/**
 * A key that no model has gets the text for `t2v`.
 */
const vidNote = (modelKey: string): string => MODES[vmDef(modelKey)?.mode ?? 't2v'];

export function clipFields(choice: ClipChoice): Markup {
  const labels = labelsOf(choice);
  // The id has to be one of the keys of `labelsOf`; the `!` hides a missing one from the type
  // checker.
  const field = (id: string, name: string, opener: string): Markup => html`<p class="label">${name}</p>${pickHTML(id, labels[id]!, opener)}`;
  return html`
    ${field('sh-model', 'MODELL', 'pickVdModel')}
    <div class="pair even">
      <div>${field('sh-length', 'LÄNGE', 'pickVdDur')}</div>
      <div>${field('sh-resolution', 'AUFLÖSUNG', 'pickVdRes')}</div>
    </div>
    ${field('sh-ratio', 'BILDFORMAT', 'pickVdRatio')}
    <p class="label">TON</p>
    ${toggle('audio', 'TON MITERZEUGEN', choice.audio, !vmDef(choice.modelKey)?.hasAudio)}
    <p class="note" id="sh-mode">${vidNote(choice.modelKey)}</p>`;
}

/** What is ordered with these choices, for one clip or many. */
export function clipOrder({ modelKey, duration, resolution, ratio, audio }: ClipChoice): ClipSettings & { modelKey: string } {
  const model = vmDef(modelKey);
  // 0 and empty strings become undefined, so a setting nobody made isn't sent as a value. For a
  // model with sound, `generateAudio` is given even when false; for others the key is left out
  // altogether.
  return {
    modelKey,
    duration: duration || undefined,
    resolution: resolution || undefined,
    ratio: ratio || undefined,
    ...(model?.hasAudio && { generateAudio: audio }),
  };
}

const chosen = (): ClipChoice => openedSheet<ClipChoice>()!.data;

function choose(choice: Partial<ClipChoice>): void {
  // This changes the sheet's own data, not a copy, so saving and ordering see the pick at once.
  const now = Object.assign(chosen(), choice);
  for (const [id, text] of Object.entries(labelsOf(now))) pickLabel(id, text);
  const sound = byId<HTMLButtonElement>('sh-audio');
  // The sound switch has no pick label, so its state is set by hand: a new model may bring another
  // default or no sound at all.
  sound.disabled = !vmDef(now.modelKey)?.hasAudio;
  sound.setAttribute('aria-checked', String(now.audio));
  byId('sh-mode').textContent = vidNote(now.modelKey);
}

function pickVdModel(): void {
  const { modelKey, shot } = chosen();
  const models = S.videoModels.map(({ key, label }) => ({ value: key, text: label || key, isNamed: true }));
  // The choice is read again when the pick is made, so that a length named by then can be carried
  // over.
  openPick('MODELL', models, modelKey, (key) => choose(choiceOf(key, shot, chosen())));
}

function pickVdDur(): void {
  const { modelKey, duration, shot } = chosen();
  const steps = vmDef(modelKey)?.durations ?? [];
  if (!steps.length) return toast('Dieses Modell kennt nur seine eigene Länge.');
  const lengths = steps.map((value) => ({ value, text: `${value} SEK` }));
  // Only a batch is offered 0, where each shot keeps its own length. Picking it sets
  // `isLengthPicked` too, but the order still leaves the length out.
  openPick('LÄNGE', shot ? lengths : [{ value: 0, text: 'JE SHOT' }, ...lengths], duration, (duration) => choose({ duration, isLengthPicked: true }));
}

/** One of the texts that the model knows for a setting. */
function pickText(field: 'resolution' | 'ratio', title: string, offered: readonly string[] | null | undefined, none: string): void {
  if (!offered?.length) return toast(none);
  const options = offered.map((value) => ({ value, text: value }));
  // The empty value leads back to the shape of the still or the film. Offered texts from which
  // `ratioOf` reads no ratio are dropped from the aspects, while resolutions are listed as they
  // come.
  const shapes = [{ value: '', text: usualShape(vmDef(chosen().modelKey)) }, ...options.filter(({ value }) => ratioOf(value))];
  openPick(title, field === 'ratio' ? shapes : options, chosen()[field], (value) => choose({ [field]: value }));
}

publish({
  pickVdModel,
  pickVdDur,
  pickVdRes: () => pickText('resolution', 'AUFLÖSUNG', vmDef(chosen().modelKey)?.resolutions, 'Dieses Modell kennt nur seine eigene Auflösung.'),
  pickVdRatio: () => pickText('ratio', 'BILDFORMAT', vmDef(chosen().modelKey)?.ratios, 'Dieses Modell kennt nur sein eigenes Bildformat.'),
});
