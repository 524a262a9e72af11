import { catalogue } from '../entries.ts';
import type { ImageModel } from '../types.ts';

/** The provider's endpoints share no fields, so each model names its own. */
export type FalModel = ImageModel & {
  /** The endpoint refuses a request that says how many images to make. */
  readonly noNumImages?: boolean;
  /** The endpoint chooses the file's format itself, and refuses a request that does. */
  readonly noFormat?: boolean;
  /** The endpoint takes no pixel size, but perhaps an aspect ratio under `sizeParam`. */
  readonly noSize?: boolean;
  readonly sizeParam?: string;
  /** The one picture an edit starts from. */
  readonly imageParam?: string;
  readonly refsParam?: string;
};

const UNI = { family: 'uni', noSize: true, noNumImages: true, refsParam: 'reference_image_urls' };

export const MODELS = catalogue<FalModel>({
  'flux-schnell': {
    id: 'fal-ai/flux/schnell',
    label: 'FLUX Schnell (fal)',
    desc: 'The fastest FLUX, very cheap — for bulk work',
    family: 'flux',
    cost: 0.003,
  },
  'flux-dev': {
    id: 'fal-ai/flux/dev',
    label: 'FLUX Dev (fal)',
    desc: 'FLUX.1 dev — strong at photorealism',
    family: 'flux',
    cost: 0.025,
  },
  'flux-pro-v1-1': {
    id: 'fal-ai/flux-pro/v1.1',
    label: 'FLUX1.1 Pro (fal)',
    desc: 'FLUX1.1 pro — the highest FLUX quality',
    family: 'flux',
    cost: 0.04,
  },
  'recraft-v3': {
    id: 'fal-ai/recraft/v3/text-to-image',
    label: 'Recraft V3 (fal)',
    desc: 'Recraft V3 — strong style control',
    family: 'recraft',
    cost: 0.04,
    noNumImages: true,
    noFormat: true,
  },
  'uni-1': {
    ...UNI,
    id: 'luma/agent/uni-1/v1/text-to-image',
    label: 'Luma Uni-1 (fal)',
    desc: 'A reasoning image model at 2048 px for environments, atmosphere and realism, up to 9 references',
    cost: 0.0404,
    maxRefs: 9,
    sizeParam: 'aspect_ratio',
  },
  'uni-1-max': {
    ...UNI,
    id: 'luma/agent/uni-1/v1/max',
    label: 'Luma Uni-1 Max (fal)',
    desc: 'Uni-1 at its highest fidelity, for hero stills',
    cost: 0.102,
    maxRefs: 9,
    sizeParam: 'aspect_ratio',
  },
  'uni-1-edit': {
    ...UNI,
    id: 'luma/agent/uni-1/v1/edit',
    label: 'Luma Uni-1 Edit (Referenz) (fal)',
    desc: 'Up to 8 references for faithful figures and looks',
    cost: 0.0674,
    mode: 'edit',
    requiresReference: true,
    maxRefs: 8,
    imageParam: 'image_url',
    noFormat: true,
  },
});
