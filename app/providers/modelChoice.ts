import type { ImageSettings } from '../project/records.ts';
import { modelTakesRefs } from './models.ts';
import type { ImageModelEntry } from './types.ts';

/** Which models are offered for stills, and which is suggested. The catalogue lists only those that can be paid for. */

type Catalogue = readonly ImageModelEntry[];

export const USUAL_MODEL = 'seedream-v5-lite';

export const modelOf = (models: Catalogue, key: string): ImageModelEntry | undefined => models.find((model) => model.key === key);

/** Models that make a picture from others. Nothing here paints the mask that inpainting needs. */
export const refModels = (models: Catalogue): ImageModelEntry[] =>
  models.filter((model) => modelTakesRefs(model) && model.mode !== 'inpaint');

export function ignoresRefs(models: Catalogue, key: string): boolean {
  const model = modelOf(models, key);
  return model !== undefined && !modelTakesRefs(model);
}

/** The same model in the form that takes references, at the same provider. */
export function refTwinOf(models: Catalogue, key: string): ImageModelEntry | undefined {
  const model = modelOf(models, key);
  if (!model || modelTakesRefs(model)) return undefined;
  return refModels(models).find(({ family, provider }) => family === model.family && provider === model.provider);
}

/** The film's own model, else the user's usual one. */
function preferredModel(
  models: Catalogue,
  { modelAnchor }: Pick<ImageSettings, 'modelAnchor'>,
  usual: string,
  needsRefs: boolean,
): string {
  const { key = '', refKey = '' } = modelAnchor ?? {};
  if (needsRefs && modelOf(models, refKey) && !ignoresRefs(models, refKey)) return refKey;
  return modelOf(models, key) ? key : usual || USUAL_MODEL;
}

/** What stills are made with when nobody chooses: with references, a model that looks at them. */
export function suggestedModel(
  models: Catalogue,
  image: Pick<ImageSettings, 'modelAnchor'>,
  usual: string,
  needsRefs: boolean,
): string {
  const preferred = preferredModel(models, image, usual, needsRefs);
  // The usual one may be sold only by a service that the user has no key for.
  if (!needsRefs || (modelOf(models, preferred) && !ignoresRefs(models, preferred))) return preferred;
  return (refTwinOf(models, preferred) ?? refModels(models)[0])?.key ?? preferred;
}

const FAMILY_LABELS: Readonly<Record<string, string>> = Object.freeze({
  seedream: 'Seedream',
  flux: 'FLUX',
  'gpt-image': 'GPT Image',
  'nano-banana': 'Nano Banana',
  imagen: 'Imagen',
  grok: 'Grok',
  qwen: 'Qwen',
  mystic: 'Mystic',
  recraft: 'Recraft',
  other: 'Other',
});

type ModelGroup = { label: string; models: ImageModelEntry[] };

/** Models by family, the cheapest first. */
export function modelGroups(models: Catalogue): ModelGroup[] {
  const families = [...new Set(models.map(({ family }) => family))];
  return families
    .map((family) => ({
      label: FAMILY_LABELS[family] ?? family,
      models: models.filter((model) => model.family === family).sort((a, b) => a.cost - b.cost),
    }))
    .sort((a, b) => a.models[0]!.cost - b.models[0]!.cost);
}
