import { html, type Markup } from '../../../../core/escape.ts';
import { listStyleLooks } from '../../../../film/looks/promptStyles.ts';
import { stillSizeOf } from '../../../../film/shape.ts';
import { listedAs, modelGroups, modelOf } from '../../../../providers/modelChoice.ts';
import { sizeChosen } from '../../../../providers/sizes.ts';
import type { ImageModelEntry } from '../../../../providers/types.ts';
import type { SettingsSnapshot } from '../../../../settings/types.ts';
import { showIn } from '../../common/elements.ts';
import { loadPicture } from '../../common/loadPicture.ts';
import { option } from '../../common/options.ts';
import { toSrc } from '../media.ts';
import { openProject } from '../state.ts';

/** The entries of the pickers that everything which makes pictures has. */

const USUAL_SIZES = [{ v: '2848*1600', t: '2848×1600 · 16:9' }];

export const modelOptions = (models: readonly ImageModelEntry[], chosen: string): Markup => html`${modelGroups(models).map(
  ({ label, models: own }) => html`<optgroup label="${label}">${own.map(
    (model) => option(model.key, listedAs(model), chosen),
  )}</optgroup>`,
)}`;

/** The sizes of a model. Whatever was chosen stays, where the model has it; else the shape of what is made decides. */
export function sizeOptions(models: readonly ImageModelEntry[], modelKey: string, chosen: string, usual: string): Markup {
  const model = modelOf(models, modelKey) ?? models[0];
  if (!model?.sizes.length) return html`${USUAL_SIZES.map(({ v, t }) => option(v, t, v))}`;
  const selected = sizeChosen(model, chosen, usual);
  return html`${model.sizes.map(({ v, t }) => option(v, t, selected))}`;
}

/** A picker of sizes, which remembers what shape it began with. */
export const sizePicker = (id: string, models: readonly ImageModelEntry[], modelKey: string, usual: string, calls = ''): Markup => html`
  <label class="field"><span>Size</span>
    <select class="input" id="${id}" data-usual="${usual}" ${calls && html`data-change="${calls}"`}>${sizeOptions(models, modelKey, '', usual)}</select></label>`;

export const followModel = (sizes: HTMLElement, models: readonly ImageModelEntry[], modelKey: string): void =>
  showIn(sizes, sizeOptions(models, modelKey, (sizes as HTMLSelectElement).value, sizes.dataset.usual ?? ''));

/** The size that the stills of the open film have. */
export const filmSize = ({ defaultImageSize }: Pick<SettingsSnapshot, 'defaultImageSize'>): string => stillSizeOf(openProject(), defaultImageSize);

/** The size of a picture as it is seen; nothing where it can't be shown. */
export async function sizeOfPicture(src: string): Promise<string> {
  const picture = await loadPicture(toSrc(src));
  return picture ? `${picture.naturalWidth}x${picture.naturalHeight}` : '';
}

export const lookOptions = (chosen = ''): Markup => html`
  ${option('auto', 'Auto — match project genre', chosen || 'auto')}${option('none', 'No cinematic look', chosen)}
  ${listStyleLooks().map(({ key, label }) => option(key, `${label} look`, chosen))}`;
