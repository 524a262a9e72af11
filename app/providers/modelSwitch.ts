import { cheapestOf, isTextToImage, modelTakesRefs } from './models.ts';
import { offersSize } from './sizes.ts';
import type { ImageModel, ImageModelEntry } from './types.ts';

type Requested = Pick<ImageModel, 'family' | 'requiresReference' | 'maxRefs' | 'mode'> & { provider: string };

/**
 * The model that a still is made with in place of one that can't do it: one that only changes pictures has none to
 * change, or one that takes none would ignore them. Nothing when the requested one will do or has no such sibling.
 * All of one provider, since a key is good for its own alone.
 */
export function modelInstead(
  catalog: readonly ImageModelEntry[],
  requested: Requested,
  hasReferences: boolean,
  /** The model that the film makes pictures with from references. */
  anchored = '',
  /** What was ordered of the requested model. */
  size = '',
): ImageModelEntry | undefined {
  const cheapest = (models: ImageModelEntry[]): ImageModelEntry | undefined =>
    cheapestOf(models.filter((model) => offersSize(model, size))) ?? cheapestOf(models);
  const own = catalog.filter(({ provider }) => provider === requested.provider);
  const family = own.filter((model) => model.family === requested.family);
  if (requested.requiresReference && !hasReferences) return cheapest(family.filter(isTextToImage));
  if (modelTakesRefs(requested) || !hasReferences) return undefined;
  return own.find((model) => model.key === anchored && modelTakesRefs(model)) ?? cheapest(family.filter((model) => model.requiresReference));
}
