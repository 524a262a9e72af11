import type { Answer } from '../../core/answers.ts';
import type { KeyTest } from '../../providers/types.ts';
import type { CustomShotType, McpStatus, SavedKey, SettingsSnapshot } from '../../settings/types.ts';
import { request } from './channel.ts';

/** Settings, provider keys and the server for outside agents. */
export const SETTINGS_REQUESTS = {
  getSettings: request<() => SettingsSnapshot>('settings:get'),
  saveApiKey: request<(key: string) => SavedKey>('settings:saveApiKey'),
  saveOpenaiKey: request<(key: string) => SavedKey>('settings:saveOpenaiKey'),
  saveAtlasKey: request<(key: string) => SavedKey>('settings:saveAtlasKey'),
  setDefault: request<(key: string, value: string | number | boolean) => Answer>('settings:setDefault'),
  getCustomShotTypes: request<() => CustomShotType[]>('settings:getCustomShotTypes'),
  setCustomShotTypes: request<(list: CustomShotType[]) => Answer<{ list: CustomShotType[] }>>('settings:setCustomShotTypes'),
  testApiKey: request<() => KeyTest>('settings:testApiKey'),
  testOpenaiKey: request<() => KeyTest>('settings:testOpenaiKey'),
  testAtlasKey: request<() => KeyTest>('settings:testAtlasKey'),
  saveProviderKey: request<(provider: string, key: string) => SavedKey>('settings:saveProviderKey'),
  testProviderKey: request<(provider: string) => KeyTest>('settings:testProviderKey'),
  testProviderKeyValue: request<(provider: string, key: string) => KeyTest>('settings:testProviderKeyValue'),
  mcpStatus: request<() => McpStatus>('settings:mcpStatus'),
  mcpSetEnabled: request<(on: boolean) => McpStatus>('settings:mcpSetEnabled'),
  mcpRotateToken: request<() => McpStatus>('settings:mcpRotateToken'),
  mcpConfig: request<(client: string) => string | Answer>('settings:mcpConfig'),
};
