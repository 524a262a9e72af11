/*
 * Holds the Freepik models and the aspect ratios they are offered in.
 */
import { catalogue } from '../entries.ts';
import type { ImageModel, SizeScheme } from '../types.ts';

export type FreepikModel = ImageModel & {
  /** The path under which the model's tasks are created and read. */
  readonly endpoint: string;
  /**
   * Sent only when set: `mystic` asks for '2k', and `flux-dev` sends no such field.
   */
  readonly resolution?: string;
};

/**
 * `v` is what goes to the service as `aspect_ratio`. `def` must be one of these values, since it
 * is sent unchecked when a size is unknown.
 */
export const FP_SIZES: SizeScheme = {
  mode: 'aspect',
  def: 'widescreen_16_9',
  list: [
    { v: 'widescreen_16_9', t: '16:9 Widescreen' },
    { v: 'classic_4_3', t: '4:3' },
    { v: 'square_1_1', t: '1:1 Square' },
    { v: 'traditional_3_4', t: '3:4' },
    { v: 'social_story_9_16', t: '9:16 Vertical' },
  ],
};

/**
 * The key test looks up `mystic` by this key, so renaming it breaks that test.
 */
export const MODELS = catalogue<FreepikModel>({
  mystic: {
    id: 'mystic',
    label: 'Mystic (Freepik)',
    desc: "Freepik's flagship — ultra-realistic and very sharp",
    family: 'mystic',
    cost: 0.004,
    endpoint: '/v1/ai/mystic',
    resolution: '2k',
  },
  'flux-dev': {
    id: 'flux-dev',
    label: 'FLUX Dev (Freepik)',
    desc: 'FLUX.1 dev through Freepik',
    family: 'flux',
    cost: 0.004,
    endpoint: '/v1/ai/text-to-image/flux-dev',
  },
});
