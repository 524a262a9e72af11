/*
 * Describes the clip models as data: what each may be asked for, and under which field names. A
 * constant holds what the rows of one family share, and a row spreads it first, so that whatever
 * the row states itself wins. fittingOrder and requestFields read the row to shape an order, and
 * generateClip adds the id and `extra`. A param name that is left out keeps its field out of the
 * request.
 */
import { catalogue, seconds } from '../entries.ts';
import type { VideoModel } from '../types.ts';

/**
 * generateClip spreads `extra` before the order's own fields, so a chosen value replaces a fixed
 * one of the same name.
 */
export type AtlasVideoModel = VideoModel & {
  /** Fields that go into every request of the model. */
  readonly extra?: Readonly<Record<string, unknown>>;
};

/**
 * The keys are the `family` values of the constants below.
 */
export const FAMILY_LABELS: ReadonlyMap<string, string> = catalogue({
  seedance: 'Seedance',
  kling: 'Kling',
  veo: 'Veo',
  hailuo: 'Hailuo',
  minimax: 'MiniMax',
});

/** Of clips, for every model. */
const LONGEST_PROMPT = 2000;

/**
 * requestFields does not read the defaults: an order without a duration sends none. The Fast rows
 * replace `resolutions` to leave out 1080p, and the default of 720p still stands in their shorter
 * list.
 */
const SEEDANCE = {
  family: 'seedance',
  promptMax: LONGEST_PROMPT,
  durations: seconds(4, 15),
  defaultDuration: 5,
  resolutions: ['480p', '720p', '1080p'],
  defaultResolution: '720p',
  ratioParam: 'ratio',
  ratios: ['adaptive', '16:9', '9:16', '1:1', '4:3', '3:4', '21:9'],
  defaultRatio: 'adaptive',
  audioParam: 'generate_audio',
};

/**
 * Without `resolutions`, a resolution in the order is not sent. A row's own `extra` replaces this
 * one whole, which is why the text row spreads KLING.extra again: otherwise cfg_scale would be
 * lost.
 */
const KLING = {
  family: 'kling',
  promptMax: LONGEST_PROMPT,
  cost: 0.3,
  durations: [5, 10],
  defaultDuration: 5,
  audioParam: 'sound',
  extra: { cfg_scale: 0.5 },
};

/**
 * No row of this family names a last-frame field, so fittingOrder drops an end picture.
 */
const VEO = {
  family: 'veo',
  promptMax: LONGEST_PROMPT,
  cost: 1.6,
  durations: [4, 6, 8],
  defaultDuration: 8,
  resolutions: ['720p', '1080p', '4k'],
  defaultResolution: '720p',
  ratioParam: 'aspect_ratio',
  ratios: ['16:9', '9:16'],
  defaultRatio: '16:9',
  audioParam: 'generate_audio',
};

/**
 * There is no audio field, so the choice of sound is not sent. Only the text row adds a ratio.
 */
const MINIMAX = {
  family: 'minimax',
  promptMax: LONGEST_PROMPT,
  cost: 0.64,
  durations: seconds(5, 15),
  defaultDuration: 8,
  resolutions: ['2K'],
  defaultResolution: '2K',
};

/**
 * Durations, resolutions, ratio and audio are all absent, so a request carries just the prompt, a
 * start image where the row takes one, and the fixed field.
 */
const HAILUO = { family: 'hailuo', promptMax: LONGEST_PROMPT, cost: 2.94, extra: { enable_prompt_expansion: true } };

/**
 * `mode` and the param names have to agree: fittingOrder demands pictures by `mode`, but
 * requestFields sends them only under a named param.
 */
export const VIDEO_MODELS = catalogue<AtlasVideoModel>({
  'seedance-2-t2v': {
    ...SEEDANCE,
    id: 'bytedance/seedance-2.0/text-to-video',
    label: 'Seedance 2.0 · Text → Video',
    mode: 't2v',
    cost: 0.56,
  },
  'seedance-2-i2v': {
    ...SEEDANCE,
    id: 'bytedance/seedance-2.0/image-to-video',
    label: 'Seedance 2.0 · Image → Video',
    mode: 'i2v',
    cost: 0.56,
    imageParam: 'image',
    lastFrameParam: 'last_image',
  },
  'seedance-2-ref2v': {
    ...SEEDANCE,
    id: 'bytedance/seedance-2.0/reference-to-video',
    label: 'Seedance 2.0 · Refs → Video',
    mode: 'ref2v',
    cost: 0.56,
    refsParam: 'reference_images',
    maxRefs: 9,
  },
  'seedance-2-fast-t2v': {
    ...SEEDANCE,
    id: 'bytedance/seedance-2.0-fast/text-to-video',
    label: 'Seedance 2.0 Fast · Text → Video',
    resolutions: ['480p', '720p'],
    mode: 't2v',
    cost: 0.36,
  },
  'seedance-2-fast-i2v': {
    ...SEEDANCE,
    id: 'bytedance/seedance-2.0-fast/image-to-video',
    label: 'Seedance 2.0 Fast · Image → Video',
    resolutions: ['480p', '720p'],
    mode: 'i2v',
    cost: 0.36,
    imageParam: 'image',
    lastFrameParam: 'last_image',
  },
  'kling-2.6-pro-i2v': {
    ...KLING,
    id: 'kwaivgi/kling-v2.6-pro/image-to-video',
    label: 'Kling v2.6 Pro · Image → Video',
    mode: 'i2v',
    imageParam: 'image',
  },
  'kling-2.6-pro-t2v': {
    ...KLING,
    id: 'kwaivgi/kling-v2.6-pro/text-to-video',
    label: 'Kling v2.6 Pro · Text → Video',
    mode: 't2v',
    ratioParam: 'aspect_ratio',
    ratios: ['16:9', '9:16', '1:1'],
    defaultRatio: '16:9',
    // The service knows no default of its own.
    extra: { ...KLING.extra, aspect_ratio: '16:9' },
  },
  'veo-3.1-i2v': {
    ...VEO,
    id: 'google/veo3.1/image-to-video',
    label: 'Veo 3.1 · Image → Video',
    mode: 'i2v',
    imageParam: 'image',
  },
  'veo-3.1-t2v': {
    ...VEO,
    id: 'google/veo3.1/text-to-video',
    label: 'Veo 3.1 · Text → Video',
    mode: 't2v',
  },
  'minimax-h3-t2v': {
    ...MINIMAX,
    id: 'minimax/h3/text-to-video',
    label: 'MiniMax H3 · Text → Video',
    mode: 't2v',
    ratioParam: 'ratio',
    ratios: ['21:9', '16:9', '4:3', '1:1', '3:4', '9:16'],
    defaultRatio: '16:9',
  },
  'minimax-h3-i2v': {
    ...MINIMAX,
    id: 'minimax/h3/image-to-video',
    label: 'MiniMax H3 · Image → Video',
    mode: 'i2v',
    imageParam: 'image',
    lastFrameParam: 'end_image',
    needsPrompt: true,
  },
  'hailuo-2.3-pro-i2v': {
    ...HAILUO,
    id: 'minimax/hailuo-2.3/i2v-pro',
    label: 'Hailuo 2.3 Pro · Image → Video',
    mode: 'i2v',
    imageParam: 'image',
  },
  'hailuo-2.3-pro-t2v': {
    ...HAILUO,
    id: 'minimax/hailuo-2.3/t2v-pro',
    label: 'Hailuo 2.3 Pro · Text → Video',
    mode: 't2v',
  },
});
