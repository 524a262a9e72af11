/*
 * Joins Freepik's model table, generation and key test into one provider record for pictures.
 */
import { imageEntries } from '../entries.ts';
import type { Provider } from '../adapters.ts';
import { generate } from './generate.ts';
import { FP_SIZES, MODELS } from './imageModels.ts';
import { testKey } from './testKey.ts';

const identity = { id: 'freepik', label: 'Freepik', keyStorageFile: 'freepik-key.bin' };

export const freepik: Provider = {
  image: {
    ...identity,
    keyPrefixes: ['FPSX', 'fpsx_'],
    MODELS,
    generate,
    testKey,
    // Every model gets the same ratios, the list that `generate` checks a size against.
    listModels: () => imageEntries(identity, MODELS, () => FP_SIZES),
  },
};
