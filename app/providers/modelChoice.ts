import { splitModelKey } from './modelKeys.ts';
import { cheapestOf, isEditOnly, isSameModel, isTextToImage, modelTakesRefs } from './models.ts';
import { offersSize, sizeFor } from './sizes.ts';
import type { ImageModelEntry } from './types.ts';

/** Which models are offered for stills, and which one makes each. */

type Catalogue = readonly ImageModelEntry[];

export const modelOf = (models: Catalogue, key: string): ImageModelEntry | undefined => models.find((model) => model.key === key);

/** How a model is listed; the mark tells that it looks at the pictures it is sent. */
export const listedAs = (model: ImageModelEntry): string => `${model.label || model.key}${modelTakesRefs(model) ? ' · REF' : ''}`;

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
  const atHome = refModels(models).filter(({ family, provider }) => family === model.family && provider === model.provider);
  return atHome.find((one) => isSameModel(one.key, key)) ?? atHome[0];
}

/** The model of a key, or the same one at another provider, where its own has no key of the user's. */
export const payableModel = (models: Catalogue, key: string): ImageModelEntry | undefined =>
  modelOf(models, key) ?? models.find(({ localKey }) => localKey === splitModelKey(key).localKey);

export type StillWish = {
  /** Those whose provider has a key. */
  models: Catalogue;
  /** Keys, the most wanted first: the one chosen or the film's own, the one that a call names, the user's usual one. */
  wanted: readonly string[];
  /** Makes the film's pictures from others. */
  refKey?: string;
  /** Makes them from words. */
  textKey?: string;
  /** Whether the model is shown pictures. */
  withPictures: boolean;
  size?: string;
  /** Nobody has chosen: rather a model of another family than one that can't do it. */
  mayLeaveFamily?: boolean;
};

/**
 * Which model makes a still. One that can't do with what there is to show, or without anything, hands over to its like.
 * Nothing only where nothing can be paid for.
 */
export function modelForStill({ models, wanted, refKey = '', textKey = '', withPictures, size = '', mayLeaveFamily }: StillWish): ImageModelEntry | undefined {
  const fromWords = models.filter(isTextToImage);
  const chosen = wanted.map((key) => payableModel(models, key)).find(Boolean) ?? cheapestOf(fromWords) ?? cheapestOf(models);
  if (!chosen || (withPictures ? modelTakesRefs(chosen) : !isEditOnly(chosen))) return chosen;
  const own = payableModel(models, withPictures ? refKey : textKey);
  if (own && (withPictures ? modelTakesRefs(own) : !isEditOnly(own) && own.family === chosen.family)) return own;

  const able = withPictures ? refModels(models) : fromWords;
  const family = able.filter((model) => model.family === chosen.family);
  const atHome = family.filter(({ provider }) => provider === chosen.provider);
  const ordered = sizeFor(chosen, size);
  const like =
    atHome.find(({ key }) => isSameModel(key, chosen.key)) ??
    cheapestOf(atHome.filter((model) => offersSize(model, ordered))) ??
    cheapestOf(atHome);
  return like ?? (withPictures ? undefined : cheapestOf(family)) ?? (mayLeaveFamily ? cheapestOf(able) : undefined) ?? chosen;
}

/** Who makes the first view of a sheet from words, and who makes the others from that. */
export const sheetModels = (wish: Omit<StillWish, 'withPictures' | 'mayLeaveFamily'>) => ({
  front: modelForStill({ ...wish, withPictures: false, mayLeaveFamily: true }),
  others: modelForStill({ ...wish, withPictures: true, mayLeaveFamily: true }),
});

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
