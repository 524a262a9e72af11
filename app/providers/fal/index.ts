/*
 * Joins fal's model table, generation and key test into the one record under which the provider is
 * used for pictures.
 */
import { imageEntries } from '../entries.ts';
import { SIZE_CONFIGS } from '../sizes.ts';
import type { Provider } from '../adapters.ts';
import { generate } from './generate.ts';
import { MODELS } from './imageModels.ts';
import { testKey } from './testKey.ts';

const identity = { id: 'fal', label: 'fal.ai', keyStorageFile: 'fal-key.bin' };

export const fal: Provider = {
  image: {
    ...identity,
    keyPrefixes: [],
    MODELS,
    generate,
    testKey,
    // All models offer the flux pixel sizes; `generate` turns them into a ratio where an endpoint
    // wants one.
    listModels: () => imageEntries(identity, MODELS, () => SIZE_CONFIGS.flux),
  },
};
