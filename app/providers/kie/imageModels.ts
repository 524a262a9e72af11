/*
 * Holds kie's image models and what each needs to be ordered: its id, price, sizes and the names
 * of its request fields. Constants for each family carry the shared values, and the entries spread
 * them first and then override. The generator reads the extra fields to build a request, while
 * lists and price comparisons use the rest.
 */
import { catalogue } from '../entries.ts';
import type { ImageModel, SizeOption } from '../types.ts';
import { labelled } from './identity.ts';

/**
 * The optional fields describe how a model's request differs from the usual one; leaving one out
 * selects the plain behaviour.
 */
export type KieModel = ImageModel & {
  /** Each value is an aspect ratio and a resolution, joined by "|". */
  readonly sizes: readonly SizeOption[];
  /**
   * Must be one of `sizes`, as an unknown request falls back to it without another check.
   */
  readonly defaultSize: string;
  /** The field for the resolution where it is not `resolution`. */
  readonly resParam?: string;
  /**
   * The resolution is then left out of the request, though each size still carries one after the
   * "|".
   */
  readonly noResolution?: boolean;
  /**
   * Without this field, images given with an order are ignored.
   */
  readonly refsParam?: string;
  readonly outputFormat?: string;
};

/**
 * Prices below are written in credits and stored in dollars, which makes them comparable with
 * other providers.
 */
const CREDITS_PER_USD = 200;
/**
 * Four decimals keep the small prices apart: 6.3 credits become 0.0315 and 0.8 become 0.004.
 */
const usd = (credits: number): number => Number((credits / CREDITS_PER_USD).toFixed(4));

/**
 * Lists all aspects of the first resolution before those of the next: "16:9 1:1" with "1K 2K"
 * gives 16:9|1K, 1:1|1K, 16:9|2K, 1:1|2K. Both texts need single spaces, since a double one would
 * add an empty part.
 */
const sizeList = (aspects: string, resolutions: string): SizeOption[] =>
  resolutions
    .split(' ')
    .flatMap((res) => aspects.split(' ').map((aspect) => ({ v: `${aspect}|${res}`, t: `${aspect} · ${res}` })));

const NANO_BANANA_ASPECTS = '16:9 21:9 4:3 1:1 4:5 9:16 3:2 2:3 5:4 3:4';

/**
 * It names a reference field but does not require references, so these models work with or without
 * images.
 */
const NANO_BANANA = {
  family: 'nano-banana',
  sizes: sizeList(NANO_BANANA_ASPECTS, '1K 2K 4K'),
  defaultSize: '16:9|2K',
  refsParam: 'image_input',
  outputFormat: 'png',
};

/**
 * There is no reference field here; the edit variants add theirs through needsImages.
 */
const GPT_IMAGE = {
  family: 'gpt-image',
  sizes: sizeList('16:9 21:9 2:1 3:1 4:3 1:1 4:5 9:16 3:2 2:3 5:4 3:4 9:21 1:2', '1K 2K 4K'),
  defaultSize: '16:9|2K',
};

/**
 * The "1K" only completes the size format and is not sent.
 */
const GPT_IMAGE_ECONOMY = {
  family: 'gpt-image',
  sizes: sizeList('16:9 21:9 4:3 1:1 9:16 3:2 2:3', '1K'),
  defaultSize: '16:9|1K',
  noResolution: true,
};

/**
 * `legacy` keeps these out of the lists while their keys still resolve. The shorter size list
 * replaces the inherited one, so "3:1|2K" falls back to "16:9|2K".
 */
const GPT_IMAGE_2 = {
  ...GPT_IMAGE,
  desc: '',
  cost: usd(6),
  sizes: sizeList('16:9 21:9 2:1 4:3 1:1 4:5 9:16 3:2 2:3 5:4 3:4', '1K 2K 4K'),
  legacy: true,
};

/**
 * The resolution travels in the field `size`, so "16:9|2K" sends aspect_ratio "16:9" and size
 * "2K".
 */
const SEEDREAM = {
  family: 'seedream',
  sizes: sizeList('16:9 21:9 4:3 1:1 9:16 3:2 2:3 3:4', '1K 1.5K 2K'),
  defaultSize: '16:9|2K',
  resParam: 'size',
};

/**
 * The field's name varies by family, input_urls or image_urls, so each entry passes it. `as const`
 * keeps the mode a literal type instead of a plain string.
 */
const needsImages = (refsParam: string, maxRefs: number) =>
  ({ mode: 'img2img', requiresReference: true, refsParam, maxRefs }) as const;

/**
 * The property name is the local key, used after "kie:" in model keys; `id` is what the service
 * receives and may differ, as in "seedream/5-5-text-to-image". Renaming a property breaks the keys
 * already saved with it.
 */
export const MODELS = catalogue<KieModel>({
  'nano-banana-2-1': {
    ...NANO_BANANA,
    id: 'nano-banana-2-1',
    label: labelled('Nano Banana 2.1'),
    desc: 'Nano Banana 2.1 — clean surfaces without grain, up to 10 references',
    cost: usd(6),
    sizes: sizeList(`${NANO_BANANA_ASPECTS} 4:1 1:4`, '1K 2K 4K'),
    maxRefs: 10,
  },
  'gpt-image-2-6-sunburst-text-to-image': {
    ...GPT_IMAGE,
    id: 'gpt-image-2-6/sunburst-text-to-image',
    label: labelled('GPT Image 2.6 Sunburst'),
    desc: 'GPT Image 2.6, Sunburst tier — darker, moodier, filmic; no references',
    cost: usd(12),
  },
  'gpt-image-2-6-sunburst-image-to-image': {
    ...GPT_IMAGE,
    ...needsImages('input_urls', 16),
    id: 'gpt-image-2-6/sunburst-image-to-image',
    label: labelled('GPT Image 2.6 Sunburst · Edit'),
    desc: 'GPT Image 2.6 Sunburst with a reference — NEEDS at least one image',
    cost: usd(14),
  },
  'gpt-image-2-6-flare-text-to-image': {
    ...GPT_IMAGE,
    id: 'gpt-image-2-6/flare-text-to-image',
    label: labelled('GPT Image 2.6 Flare'),
    desc: 'GPT Image 2.6, Flare tier — brighter and more balanced; no references',
    cost: usd(12),
  },
  'gpt-image-2-6-flare-image-to-image': {
    ...GPT_IMAGE,
    ...needsImages('input_urls', 16),
    id: 'gpt-image-2-6/flare-image-to-image',
    label: labelled('GPT Image 2.6 Flare · Edit'),
    desc: 'GPT Image 2.6 Flare with a reference — NEEDS at least one image',
    cost: usd(14),
  },
  'gpt-image-2-6-economy-text-to-image': {
    ...GPT_IMAGE_ECONOMY,
    id: 'gpt-image-2-6/economy-text-to-image',
    label: labelled('GPT Image 2.6 Economy'),
    desc: 'The same GPT Image 2.6 at a flat low price — 1K only, for drafts',
    cost: usd(5),
  },
  'gpt-image-2-6-economy-image-to-image': {
    ...GPT_IMAGE_ECONOMY,
    ...needsImages('input_urls', 16),
    id: 'gpt-image-2-6/economy-image-to-image',
    label: labelled('GPT Image 2.6 Economy · Edit'),
    desc: 'GPT Image 2.6 Economy with a reference — 1K only',
    cost: usd(5),
  },
  'seedream-5-5-text-to-image': {
    ...SEEDREAM,
    id: 'seedream/5-5-text-to-image',
    label: labelled('Seedream 5.5'),
    desc: 'ByteDance Seedream 5.5 — photoreal and very cheap; no references',
    cost: usd(6.3),
  },
  'seedream-5-5-image-to-image': {
    ...SEEDREAM,
    ...needsImages('image_urls', 10),
    id: 'seedream/5-5-image-to-image',
    label: labelled('Seedream 5.5 · Edit'),
    desc: 'Seedream 5.5 with references — NEEDS at least one image, up to 10',
    cost: usd(7.8),
  },
  'nano-banana-pro': {
    ...NANO_BANANA,
    id: 'nano-banana-pro',
    label: labelled('Nano Banana Pro'),
    desc: 'Gemini 3 Pro Image — bestes Referenz-Verständnis, bis 8 Referenzen',
    cost: usd(18),
    maxRefs: 8,
  },
  'nano-banana-2': {
    ...NANO_BANANA,
    id: 'nano-banana-2',
    label: labelled('Nano Banana 2'),
    desc: 'Gemini 3.1 Flash Image — schnell und günstig, bis 14 Referenzen',
    cost: usd(8),
    maxRefs: 14,
  },
  'gpt-image-2-text-to-image': {
    ...GPT_IMAGE_2,
    id: 'gpt-image-2-text-to-image',
    label: labelled('GPT Image 2'),
  },
  'gpt-image-2-image-to-image': {
    ...GPT_IMAGE_2,
    ...needsImages('input_urls', 16),
    id: 'gpt-image-2-image-to-image',
    label: labelled('GPT Image 2 · Edit'),
  },
  'z-image': {
    id: 'z-image',
    label: labelled('Z-Image'),
    desc: 'Der billigste Weg zu einem Bild — für schnelle Entwürfe',
    family: 'other',
    cost: usd(0.8),
    sizes: ['16:9', '4:3', '1:1', '3:4', '9:16'].map((aspect) => ({ v: `${aspect}|1K`, t: aspect })),
    defaultSize: '16:9|1K',
    noResolution: true,
  },
});
