/*
 * Joins the parts of this folder into one provider with an image side and a video side, both of
 * which spread the same identity and so share id, label and key file.
 */
import { imageEntries, videoEntries } from '../entries.ts';
import { sizeConfigForId } from '../sizes.ts';
import type { Provider } from '../adapters.ts';
import { generate } from './generate.ts';
import { generateClip } from './generateClip.ts';
import { identity } from './identity.ts';
import { MODELS } from './imageModels.ts';
import { testKey } from './testKey.ts';
import { FAMILY_LABELS, VIDEO_MODELS } from './videoModels.ts';

export const atlas: Provider = {
  image: {
    ...identity,
    keyPrefixes: ['atlas-', 'atlas_'],
    MODELS,
    generate,
    testKey,
    // Sizes are looked up by the service's id, as `generate` does, and not by the local key.
    listModels: () => imageEntries(identity, MODELS, ({ id }) => sizeConfigForId(id)),
  },
  video: {
    ...identity,
    VIDEO_MODELS,
    generate: generateClip,
    listVideoModels: () => videoEntries(identity, VIDEO_MODELS, FAMILY_LABELS),
  },
};
