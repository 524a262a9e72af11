import type { Answer, Refusal } from '../core/answers.ts';
import type { Dict } from '../core/values.ts';

/** A value a provider takes for a picture's size, and how people read it. */
export type SizeOption = { readonly v: string; readonly t: string };

export type SizeScheme = {
  /** How the size is stated: "W*H", "WxH", or an aspect ratio beside a resolution. */
  readonly mode: 'size' | 'sizeX' | 'aspect';
  readonly def: string;
  readonly list: readonly SizeOption[];
  readonly res?: string;
};

type Model = {
  /** What the provider calls the model. */
  readonly id: string;
  readonly label: string;
  readonly family: string;
  /** Estimated US dollars per picture or clip: orders models and feeds the spend rules, never shown. */
  readonly cost: number;
};

export type ImageMode = 'text2img' | 'edit' | 'img2img' | 'inpaint';

export type ImageModel = Model & {
  readonly desc: string;
  readonly mode?: ImageMode;
  readonly requiresReference?: boolean;
  readonly maxRefs?: number;
  /** The most consistent pictures one call returns; absent: one. */
  readonly maxBatch?: number;
  /** Still found by its key, for the films that use it, but no longer offered. */
  readonly legacy?: boolean;
};

/** What a video model takes. The request is built from these fields alone. */
export type VideoModel = Model & {
  readonly mode: 't2v' | 'i2v' | 'ref2v';
  readonly imageParam?: string;
  readonly lastFrameParam?: string;
  readonly refsParam?: string;
  readonly maxRefs?: number;
  /** Seconds. */
  readonly durations?: readonly number[];
  readonly defaultDuration?: number;
  readonly resolutions?: readonly string[];
  readonly defaultResolution?: string;
  readonly ratioParam?: string;
  readonly ratios?: readonly string[];
  readonly defaultRatio?: string;
  readonly audioParam?: string;
  /** Takes no picture without words; models that work from words alone never do. */
  readonly needsPrompt?: boolean;
  /** Sound is on unless this is false. */
  readonly audioDefault?: boolean;
  /** Characters of the longest prompt it takes. */
  readonly promptMax: number;
};

/** What every row of a list of models begins with, whichever provider it comes from. */
export type ModelEntry = Model & { key: string; localKey: string; provider: string; providerLabel: string };

export type ImageModelEntry = ModelEntry & {
  desc: string;
  sizes: readonly SizeOption[];
  defaultSize: string;
  sizeMode: SizeScheme['mode'];
  supportsBatch: boolean;
  maxBatch: number;
  mode: ImageMode;
  requiresReference: boolean;
  requiresLora: boolean;
  maxRefs: number;
};

export type VideoModelEntry = ModelEntry & {
  familyLabel: string;
  kind: 'video';
  mode: VideoModel['mode'];
  needsFirstFrame: boolean;
  firstLast: boolean;
  needsRefs: boolean;
  maxRefs: number;
  durations: readonly number[] | null;
  defaultDuration: number | null;
  resolutions: readonly string[] | null;
  defaultResolution: string | null;
  ratios: readonly string[] | null;
  defaultRatio: string | null;
  hasAudio: boolean;
  audioDefault: boolean;
};

export type ProviderIdentity = {
  readonly id: string;
  readonly label: string;
  /** The encrypted key's file; one key serves a provider's pictures and clips. */
  readonly keyStorageFile: string;
};

/** What trying a key tells: on success, whatever the service lets one see. */
export type KeyTest =
  | Answer<{ model?: string; requestId?: string; credits?: number; note?: string; voices?: number }>
  /** The service said nothing, so the key may be good. */
  | (Refusal & { isUnreached?: true });

/** A voice of the user's account; the labels tell how it sounds. */
export type VoiceListEntry = { voice_id: string; name: string; category: string; labels: Dict };
