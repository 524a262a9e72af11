/** Models that work on finished media: they change a clip, or make a portrait speak. */
import { catalogue, modelEntry } from '../entries.ts';
import type { ModelEntry } from '../types.ts';
import { identity } from './identity.ts';

type ClipModel = Pick<ModelEntry, 'id' | 'label' | 'family' | 'cost'> & {
  readonly resolutions?: readonly string[];
  readonly defaultResolution?: string;
};

export type VideoEditModel = ClipModel & {
  readonly videoParam: string;
  readonly refsParam: string;
  readonly maxRefs: number;
  /** Seconds of the longest clip the model accepts. */
  readonly maxDuration: number;
  readonly extra?: Readonly<Record<string, unknown>>;
};

export type LipsyncModel = ClipModel & { readonly imageParam: string; readonly audioParam: string };

export type VideoEditModelEntry = ModelEntry & { kind: 'video-edit'; maxRefs: number; maxDuration: number };

export type LipsyncModelEntry = ModelEntry & {
  kind: 'lipsync';
  resolutions: readonly string[] | null;
  defaultResolution: string | null;
};

const FIELDS = { videoParam: 'video', refsParam: 'images' };

export const VIDEO_EDIT_MODELS = catalogue<VideoEditModel>({
  'omni-flash-edit': {
    ...FIELDS,
    id: 'google/gemini-omni-flash/video-edit',
    label: 'Gemini Omni Flash · Video Edit',
    family: 'omni',
    cost: 0.14,
    maxRefs: 5,
    maxDuration: 30,
    resolutions: ['720p'],
    defaultResolution: '720p',
    extra: { thinking_level: 'default' },
  },
  'kling-o3-edit': {
    ...FIELDS,
    id: 'kwaivgi/kling-video-o3-std/video-edit',
    label: 'Kling O3 · Video Edit',
    family: 'kling',
    cost: 0.09,
    maxRefs: 4,
    maxDuration: 10,
    extra: { keep_original_sound: true },
  },
  'wan-2.7-edit': {
    ...FIELDS,
    id: 'alibaba/wan-2.7/video-edit',
    label: 'Wan 2.7 · Video Edit',
    family: 'wan',
    cost: 0.1,
    maxRefs: 4,
    maxDuration: 10,
    resolutions: ['720P', '1080P'],
    // The service takes the dearer one by itself.
    defaultResolution: '720P',
  },
});

export const LIPSYNC_MODELS = catalogue<LipsyncModel>({
  infinitetalk: {
    id: 'atlascloud/infinitetalk',
    label: 'InfiniteTalk · Lip-sync',
    family: 'infinitetalk',
    cost: 0.03,
    imageParam: 'image',
    audioParam: 'audio',
    resolutions: ['480p', '720p'],
    defaultResolution: '720p',
  },
});

export const listVideoEditModels = (): VideoEditModelEntry[] =>
  [...VIDEO_EDIT_MODELS].map(([localKey, model]) => ({
    ...modelEntry(identity, localKey, model),
    kind: 'video-edit',
    maxRefs: model.maxRefs,
    maxDuration: model.maxDuration,
  }));

export const listLipsyncModels = (): LipsyncModelEntry[] =>
  [...LIPSYNC_MODELS].map(([localKey, model]) => ({
    ...modelEntry(identity, localKey, model),
    kind: 'lipsync',
    resolutions: model.resolutions ?? null,
    defaultResolution: model.defaultResolution ?? null,
  }));
