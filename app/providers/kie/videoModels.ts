/*
 * Describes the video models offered here as plain data: price, limits, choices and the parameter
 * names each one uses. Every entry of the catalogue is put together by object spread, from a base
 * with a model's limits, a fragment that sets its mode and image parameters, and its own label.
 * Later spreads and fields win, so overrides must stand after the base they change. The two
 * image-to-video entries at the end that share no base are written out in full.
 */
import { catalogue, seconds } from '../entries.ts';
import type { VideoModel } from '../types.ts';
import { labelled } from './identity.ts';

export type KieVideoModel = VideoModel & {
  /** The start frame goes out as a list of one. */
  readonly imageIsArray?: boolean;
  /**
   * Set for kling-v3-turbo-i2v only, whose durations 5 and 10 are still kept as numbers in its
   * entry.
   */
  readonly durationAsString?: boolean;
};

export const FAMILY_LABELS: ReadonlyMap<string, string> = catalogue({ seedance: 'Seedance', kling: 'Kling' });

/**
 * The const assertion keeps mode at the literal 'i2v'; widened to string it would no longer say
 * which mode an entry has.
 */
const START = { mode: 'i2v', imageParam: 'first_frame_url' } as const;
/**
 * Entries built from START alone, such as kling-4-flash-i2v, have no lastFrameParam and so name no
 * parameter for an end frame.
 */
const START_AND_END = { ...START, lastFrameParam: 'last_frame_url' } as const;
const REFERENCES = { mode: 'ref2v', refsParam: 'reference_image_urls', maxRefs: 9 } as const;
const TEXT = { mode: 't2v' } as const;

/**
 * The other Seedance bases spread this one, so a change to its durations, ratios or parameter
 * names reaches them all, except where they override it.
 */
const SEEDANCE = {
  id: 'bytedance/seedance-2',
  family: 'seedance',
  cost: 0.56,
  promptMax: 20000,
  durations: seconds(4, 15),
  defaultDuration: 5,
  resolutions: ['480p', '720p', '1080p', '4k'],
  defaultResolution: '720p',
  ratioParam: 'aspect_ratio',
  ratios: ['1:1', '4:3', '3:4', '16:9', '9:16', '21:9', 'adaptive'],
  defaultRatio: 'adaptive',
  audioParam: 'generate_audio',
};
/**
 * Drops '4k' but inherits the default '720p', which must stay in the shorter list.
 */
const SEEDANCE_2_5 = {
  ...SEEDANCE,
  id: 'bytedance/seedance-2-5',
  cost: 1.58,
  resolutions: ['480p', '720p', '1080p'],
};
/**
 * Overrides the default ratio only: 'adaptive' can still be chosen from the inherited list, but
 * '16:9' is what applies without a choice.
 */
const SEEDANCE_FAST = {
  ...SEEDANCE,
  id: 'bytedance/seedance-2-fast',
  cost: 0.62,
  resolutions: ['480p', '720p'],
  defaultRatio: '16:9',
};
/**
 * Built on the fast base rather than on SEEDANCE, so it also gets the two resolutions and the
 * '16:9' default.
 */
const SEEDANCE_MINI = { ...SEEDANCE_FAST, id: 'bytedance/seedance-2-mini', cost: 0.21 };

const KLING = {
  id: 'kling-4.0/keyframe-to-video',
  family: 'kling',
  cost: 0.71,
  promptMax: 2500,
  durations: seconds(3, 15),
  defaultDuration: 5,
  resolutions: ['720p', '1080p'],
  defaultResolution: '720p',
  ratioParam: 'aspect_ratio',
  ratios: ['16:9', '9:16', '1:1', '21:9'],
  defaultRatio: '16:9',
};

/**
 * Resolutions are spelt with a capital P here, unlike in the Seedance and Kling bases. The default
 * must match its list letter for letter, so '720p' would not do.
 */
const WAN = {
  id: 'wan/3-0-video',
  family: 'wan',
  cost: 0.4,
  promptMax: 5000,
  durations: seconds(2, 15),
  defaultDuration: 5,
  resolutions: ['480P', '720P', '1080P'],
  defaultResolution: '720P',
  ratioParam: 'aspect_ratio',
  ratios: ['16:9', '4:3', '1:1', '3:4', '9:16'],
  defaultRatio: '16:9',
  audioParam: 'audio',
};

/**
 * The keys are what the rest of the program calls a model, while id is shared by the entries of
 * one base: seedance-2-t2v, -i2v and -ref2v all have 'bytedance/seedance-2'. Where an
 * image-to-video entry adds a ratio, as kling-4-i2v does with 'auto', it also sets the default to
 * it; seedance-2-5-i2v needs no such line, since 'adaptive' is already its inherited default.
 */
export const VIDEO_MODELS = catalogue<KieVideoModel>({
  'seedance-2-t2v': { ...SEEDANCE, ...TEXT, label: labelled('Seedance 2.0 · Text → Video') },
  'seedance-2-i2v': { ...SEEDANCE, ...START_AND_END, label: labelled('Seedance 2.0 · Image → Video') },
  'seedance-2-ref2v': { ...SEEDANCE, ...REFERENCES, label: labelled('Seedance 2.0 · Refs → Video') },
  'seedance-2-5-t2v': { ...SEEDANCE_2_5, ...TEXT, label: labelled('Seedance 2.5 · Text → Video') },
  'seedance-2-5-i2v': {
    ...SEEDANCE_2_5,
    ...START_AND_END,
    label: labelled('Seedance 2.5 · Image → Video'),
    // With a start frame the provider refuses every ratio but the frame's own.
    ratios: ['adaptive'],
  },
  'seedance-2-5-ref2v': { ...SEEDANCE_2_5, ...REFERENCES, label: labelled('Seedance 2.5 · Refs → Video') },
  'seedance-2-fast-t2v': { ...SEEDANCE_FAST, ...TEXT, label: labelled('Seedance 2.0 Fast · Text → Video') },
  'seedance-2-fast-i2v': { ...SEEDANCE_FAST, ...START_AND_END, label: labelled('Seedance 2.0 Fast · Image → Video') },
  'seedance-2-mini-t2v': { ...SEEDANCE_MINI, ...TEXT, label: labelled('Seedance 2.0 Mini · Text → Video') },
  'seedance-2-mini-i2v': { ...SEEDANCE_MINI, ...START_AND_END, label: labelled('Seedance 2.0 Mini · Image → Video') },
  'kling-4-i2v': {
    ...KLING,
    ...START_AND_END,
    label: labelled('Kling 4.0 · Image → Video'),
    ratios: ['auto', ...KLING.ratios],
    defaultRatio: 'auto',
  },
  'kling-4-t2v': { ...KLING, ...TEXT, label: labelled('Kling 4.0 · Text → Video') },
  'kling-4-flash-i2v': {
    ...KLING,
    ...START,
    id: 'kling-4.0/flash-keyframe-to-video',
    label: labelled('Kling 4.0 Flash · Image → Video'),
    cost: 0.43,
    resolutions: ['720p'],
  },
  'wan-3-i2v': {
    ...WAN,
    ...START_AND_END,
    label: labelled('Wan 3.0 · Image → Video'),
    ratios: ['adaptive', ...WAN.ratios],
    defaultRatio: 'adaptive',
  },
  'wan-3-t2v': { ...WAN, ...TEXT, label: labelled('Wan 3.0 · Text → Video') },
  'minimax-h3-i2v': {
    ...START_AND_END,
    id: 'minimax-h3/image-to-video',
    label: labelled('MiniMax H3 · Image → Video'),
    family: 'minimax',
    cost: 0.24,
    promptMax: 5000,
    durations: seconds(4, 15),
    defaultDuration: 6,
    resolutions: ['768P', '2K'],
    defaultResolution: '768P',
  },
  'kling-v3-turbo-i2v': {
    mode: 'i2v',
    imageParam: 'image_urls',
    imageIsArray: true,
    id: 'kling/v3-turbo-image-to-video',
    label: labelled('Kling V3 Turbo · Image → Video'),
    family: 'kling',
    cost: 0.3,
    promptMax: 2500,
    durations: [5, 10],
    defaultDuration: 5,
    durationAsString: true,
    resolutions: ['720p', '1080p'],
    defaultResolution: '720p',
  },
});
