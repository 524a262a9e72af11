import type { ImageModel } from './types.ts';

const FAMILIES = ['seedream', 'flux', 'gpt-image', 'nano-banana', 'imagen', 'grok', 'qwen'] as const;
export type KnownFamily = (typeof FAMILIES)[number] | 'other';

/** The model behind a provider's model id, whoever sells it. */
export function familyForId(modelId: string): KnownFamily {
  const id = modelId.toLowerCase();
  return FAMILIES.find((family) => id.includes(family)) ?? 'other';
}

type Abilities = Pick<ImageModel, 'mode' | 'requiresReference' | 'maxRefs'>;

export const modelTakesRefs = ({ requiresReference, maxRefs = 0, mode }: Abilities): boolean =>
  requiresReference === true || maxRefs > 0 || mode === 'edit';

/** Whether a model only changes a picture it is given. */
export const isEditOnly = ({ requiresReference, mode }: Abilities): boolean =>
  requiresReference === true || mode === 'edit';

export const isTextToImage = (model: Abilities): boolean => !isEditOnly(model) && model.mode !== 'inpaint';

/** What the forms of one model add to its key: one works from words, another from pictures. */
const FORM = /-(text-to-image|image-to-image|(edit|ref|reference)(-.*)?)$/;
const withoutForm = (key: string): string => key.trim().toLowerCase().replace(FORM, '');

/** Whether two keys name one model, perhaps in different forms. */
export const isSameModel = (one: string, other: string): boolean => withoutForm(one) === withoutForm(other);

/** Of equal costs the first in the list wins. */
export const cheapestOf = <M extends { readonly cost: number }>(models: readonly M[]): M | undefined =>
  models.reduce<M | undefined>((best, model) => (best && best.cost <= model.cost ? best : model), undefined);
