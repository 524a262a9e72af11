import { html, type Markup } from '../../../../core/escape.ts';
import { listStyleLooks } from '../../../../film/looks/promptStyles.ts';
import { modelGroups, modelOf } from '../../../../providers/modelChoice.ts';
import type { ImageModelEntry } from '../../../../providers/types.ts';
import { option } from '../../common/options.ts';

/** The entries of the pickers that everything which makes pictures has. */

export const USUAL_SIZE = '2848*1600';
const USUAL_SIZES = [{ v: USUAL_SIZE, t: '2848×1600 · 16:9' }];

export const modelOptions = (models: readonly ImageModelEntry[], chosen: string): Markup => html`${modelGroups(models).map(
  ({ label, models: own }) => html`<optgroup label="${label}">${own.map(
    (model) => option(model.key, `${model.label}${model.mode === 'edit' ? ' · REF' : ''}`, chosen),
  )}</optgroup>`,
)}`;

/** The sizes of a model. Whatever was chosen stays, where the model has it. */
export function sizeOptions(models: readonly ImageModelEntry[], modelKey: string, chosen: string): Markup {
  const { sizes = [], defaultSize = '' } = modelOf(models, modelKey) ?? models[0] ?? {};
  const offered = sizes.length ? sizes : USUAL_SIZES;
  const selected = offered.some(({ v }) => v === chosen) ? chosen : defaultSize;
  return html`${offered.map(({ v, t }) => option(v, t, selected))}`;
}

export const lookOptions = (chosen = ''): Markup => html`
  ${option('auto', 'Auto — match project genre', chosen || 'auto')}${option('none', 'No cinematic look', chosen)}
  ${listStyleLooks().map(({ key, label }) => option(key, `${label} look`, chosen))}`;
