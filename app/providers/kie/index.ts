/*
 * Joins kie's catalogues, generators and key test into the one provider object that the table of
 * providers takes in, with stills and clips as separate adapters under the same identity.
 */
import { imageEntries, videoEntries } from '../entries.ts';
import type { Provider } from '../adapters.ts';
import { generate } from './generate.ts';
import { generateClip } from './generateClip.ts';
import { identity } from './identity.ts';
import { MODELS } from './imageModels.ts';
import { testKey } from './testKey.ts';
import { FAMILY_LABELS, VIDEO_MODELS } from './videoModels.ts';

export const kie: Provider = {
  image: {
    ...identity,
    keyPrefixes: [],
    MODELS,
    generate,
    testKey,
    // Each size value already joins aspect and resolution, so the list passes on unchanged.
    listModels: () =>
      imageEntries(identity, MODELS, ({ sizes, defaultSize }) => ({ mode: 'aspect', def: defaultSize, list: sizes })),
  },
  video: {
    ...identity,
    VIDEO_MODELS,
    generate: generateClip,
    listVideoModels: () => videoEntries(identity, VIDEO_MODELS, FAMILY_LABELS),
  },
};
