import { DEFAULT_QUALITY_BOOST, SINGLE_FRAME_HINT } from '../film/imagePrompt/tails.ts';
import { isClaudeKey } from '../llm/claudeModels.ts';
import { isOpenaiKey } from '../llm/openaiModels.ts';
import { adapterIds } from '../providers/index.ts';
import type { Machine } from '../studio.ts';
import { configuredProviderIds, loadApiKey, loadOpenaiKey, loadProviderKey } from './keyVault.ts';
import type { SettingsSnapshot } from './types.ts';

/**
 * The settings of this installation, shared by all its accounts, and what counts while one was never stored. An empty
 * text that was stored counts as stored. `defaultImageModel` follows the keys, see `defaultImageModel`.
 */
export const SETTINGS = Object.freeze({
  defaultModel: 'claude-sonnet-4-6',
  defaultPreset: 'zolt-horror-dop',
  defaultImageSize: '2848*1600',
  defaultVideoModel: 'seedance-2-i2v',
  storyboardReadModel: 'claude-sonnet-4-6',
  theme: '',
  showCostEstimates: 'true',
  imageQualityBoostOn: 'true',
  imageQualityBoost: DEFAULT_QUALITY_BOOST,
  imageAutoResize: '1',
  imageAutoResizeMinBytes: '2097152',
  imageAutoResizeMaxDim: '2560',
  defaultProjectDir: '',
  lib3DDir: '',
  // Network shares that media were taken from, one a line.
  mediaShares: '',
  allowSelfRegistration: '1',
  customShotTypes: '[]',
  mcpEnabled: 'true',
  mcpToken: '',
  mcpPort: '41777',
  // With which the studio knows conversations of its own again.
  conversationKey: '',
});

export type SettingKey = keyof typeof SETTINGS;

export const readSetting = ({ database }: Pick<Machine, 'database'>, key: SettingKey): string =>
  database.getSetting(key, SETTINGS[key]);

/** For the switches that are on until someone turns them off. */
export const isOn = (studio: Pick<Machine, 'database'>, key: 'showCostEstimates' | 'imageQualityBoostOn' | 'mcpEnabled'): boolean =>
  readSetting(studio, key) !== 'false';

/** What reads scripts while nobody wishes for another model. Short texts do with a cheaper one until there is a choice. */
export function scriptModel({ database }: Pick<Machine, 'database'>): string {
  const stored = database.getSetting('defaultModel');
  return isClaudeKey(stored) || isOpenaiKey(stored) ? stored : 'claude-opus-4-7';
}

type Desk = Pick<Machine, 'database' | 'platform' | 'userData'>;

/** The image model while the user has chosen none: it changes as soon as a key is stored or cleared. */
export const fallbackImageModel = (desk: Desk): string =>
  loadProviderKey(desk, 'kie') ? 'kie:nano-banana-2-1' : 'seedream-v5-lite';

export const defaultImageModel = (desk: Desk): string =>
  desk.database.getSetting('defaultImageModel') ?? fallbackImageModel(desk);

/** What every prompt for a picture ends with. */
export const imagePromptTails = (desk: Desk): { qualityBoost: string; compositionHint: string } => ({
  qualityBoost: isOn(desk, 'imageQualityBoostOn') ? readSetting(desk, 'imageQualityBoost') : '',
  compositionHint: SINGLE_FRAME_HINT,
});

/** What pages learn of the settings: of the keys only which ones there are. */
export function settingsSnapshot(desk: Desk): SettingsSnapshot {
  const configured = configuredProviderIds(desk);
  return {
    apiKeySet: loadApiKey(desk) !== '',
    openaiKeySet: loadOpenaiKey(desk) !== '',
    atlasKeySet: configured.includes('atlas'),
    elevenlabsKeySet: loadProviderKey(desk, 'elevenlabs') !== '',
    providers: Object.fromEntries(adapterIds().map((id) => [id, configured.includes(id)])),
    defaultModel: readSetting(desk, 'defaultModel'),
    scriptModel: scriptModel(desk),
    defaultPreset: readSetting(desk, 'defaultPreset'),
    defaultImageModel: defaultImageModel(desk),
    defaultImageSize: readSetting(desk, 'defaultImageSize'),
    theme: readSetting(desk, 'theme'),
    showCostEstimates: isOn(desk, 'showCostEstimates'),
    imageQualityBoostOn: isOn(desk, 'imageQualityBoostOn'),
    imageQualityBoost: readSetting(desk, 'imageQualityBoost'),
  };
}
