import type { Answer } from '../core/answers.ts';

/**
 * Clearing a key answers `cleared: true`, storing one `error: null`; both come with `ok: true`.
 */
export type SavedKey = Answer<{ cleared: true } | { error: null }>;

/** A camera shot type the user added to the built-in list. */
export type CustomShotType = { code: string; label: string };

export type SettingsSnapshot = {
  apiKeySet: boolean;
  openaiKeySet: boolean;
  atlasKeySet: boolean;
  elevenlabsKeySet: boolean;
  /**
   * Keyed by the ids of the image adapters. ElevenLabs is not among them, hence its own flag
   * above.
   */
  providers: Record<string, boolean>;
  defaultModel: string;
  /** What reads scripts. */
  scriptModel: string;
  defaultPreset: string;
  defaultImageModel: string;
  defaultImageSize: string;
  theme: string;
  showCostEstimates: boolean;
  imageQualityBoostOn: boolean;
  imageQualityBoost: string;
};

export type McpStatus = {
  enabled: boolean;
  running: boolean;
  url: string;
  port: number;
  token: string;
  error: string;
};
