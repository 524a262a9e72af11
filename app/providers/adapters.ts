import type { Dict } from '../core/values.ts';
import type { Generate } from '../net/web.ts';
import type { TestKey } from './keyTest.ts';
import type { ImageModel, ImageModelEntry, ProviderIdentity, VideoModel, VideoModelEntry } from './types.ts';

/** One still, as every provider of stills is asked for it. */
export type ImageOrder = {
  /** The model's key in its provider's own list. */
  localKey: string;
  prompt: string;
  /** In the scheme of the model; any other means the model's default. */
  size?: string;
  /** References as data URLs, in the order the prompt speaks of them. */
  images?: readonly string[];
  /** Further fields of the request, as the provider names them. */
  extra?: Dict;
};

/** One clip, as every provider of clips is asked for it. Pictures are data URLs. */
export type VideoOrder = {
  /** The model's key in its provider's own list. */
  localKey: string;
  prompt: string;
  firstFrame?: string;
  lastFrame?: string;
  /** In the order the prompt speaks of them. */
  referenceImages?: readonly string[];
  /** Seconds. */
  duration?: number;
  resolution?: string;
  ratio?: string;
  /** Sound is on unless this is false. */
  generateAudio?: boolean;
};

export type ImageAdapter = ProviderIdentity & {
  /** How the provider's keys begin, where they have a beginning of their own. */
  readonly keyPrefixes: readonly string[];
  readonly MODELS: ReadonlyMap<string, ImageModel>;
  readonly generate: Generate<ImageOrder>;
  readonly testKey: TestKey;
  readonly listModels: () => ImageModelEntry[];
};

export type VideoAdapter = ProviderIdentity & {
  readonly VIDEO_MODELS: ReadonlyMap<string, VideoModel>;
  readonly generate: Generate<VideoOrder>;
  readonly listVideoModels: () => VideoModelEntry[];
};

/** What a provider's folder hands to the registry. */
export type Provider = { readonly image: ImageAdapter; readonly video?: VideoAdapter };
