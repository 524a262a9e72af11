/*
 * Builds the functions through which pages read and change settings, store provider keys and try
 * them out. Small helpers carry the shared steps: `withProvider` finds the adapter or refuses the
 * id, `saving` wraps a write to the key vault, and `testing` refuses when no key is stored. Keys
 * and settings are read when a handler is called, so a change counts from the next call on.
 */
import { ADMIN_REQUIRED, isAdmin } from '../session.ts';
import { testApiKey } from '../llm/claude.ts';
import { testApiKey as testOpenaiKey } from '../llm/openai.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, refuse } from '../core/answers.ts';
import { asText } from '../core/values.ts';
import type { ImageAdapter } from '../providers/adapters.ts';
import { testKey as testElevenlabsKey } from '../providers/elevenlabs/index.ts';
import { getAdapter } from '../providers/index.ts';
import type { TestKey } from '../providers/keyTest.ts';
import type { KeyTest } from '../providers/types.ts';
import type { Studio } from '../studio.ts';
import { storedShotTypes, validShotTypes } from './customShotTypes.ts';
import { loadApiKey, loadOpenaiKey, loadProviderKey, saveApiKey, saveOpenaiKey, saveProviderKey } from './keyVault.ts';
import { readSetting, settingsSnapshot } from './settings.ts';
import type { SavedKey } from './types.ts';

type SettingsMember =
  | 'getSettings' | 'setDefault' | 'getCustomShotTypes' | 'setCustomShotTypes'
  | 'saveApiKey' | 'saveOpenaiKey' | 'saveAtlasKey' | 'saveProviderKey' | 'elevenlabsSaveKey'
  | 'testApiKey' | 'testOpenaiKey' | 'testAtlasKey' | 'testProviderKey' | 'testProviderKeyValue' | 'elevenlabsTestKey';

export function settingsHandlers(studio: Studio): Handlers<SettingsMember> {
  const { database, session, web } = studio;

  // Takes a function instead of a result, so that the vault does its work inside `answering`.
  const saving = (save: () => SavedKey): Promise<SavedKey> => answering<SavedKey>(save);

  const testing = async (name: string, key: string, test: TestKey): Promise<KeyTest> =>
    key ? test(web, key) : refuse(`No ${name} set`);

  // Runs `work` only for an id that has an image adapter, so no key is stored or tried under an
  // unknown one.
  async function withProvider<T extends object>(id: string, work: (adapter: ImageAdapter) => Promise<T>) {
    const adapter = getAdapter(id);
    return adapter ? work(adapter) : refuse(`Unknown provider: ${id}`);
  }

  return {
    getSettings: () => settingsSnapshot(studio),

    setDefault: (key, value) =>
      answering(() => {
        // The refusals come before the write, so a refused value leaves the stored one as it was.
        if (key === 'allowSelfRegistration' && !isAdmin(session)) return refuse(ADMIN_REQUIRED);
        // Only the studio makes tokens: a page that could set one would let itself in.
        if (key === 'mcpToken') return refuse('The token of the MCP server can only be replaced by a new one.');
        if (key === 'conversationKey') return refuse('This key is the studio’s own.');
        // A missing value is stored as an empty text, which counts as stored and therefore hides
        // the default.
        database.setSetting(key, value ?? '');
        return { ok: true };
      }),

    getCustomShotTypes: () => storedShotTypes(readSetting(studio, 'customShotTypes')),

    setCustomShotTypes: (given) =>
      answering(() => {
        // Null or undefined stands for an empty list and clears the shot types; anything else must
        // be an array.
        if (!Array.isArray(given ?? [])) return refuse('The shot types did not arrive as a list.');
        const list = validShotTypes(given ?? []);
        database.setSetting('customShotTypes', JSON.stringify(list));
        return { ok: true, list };
      }),

    saveApiKey: (key) => saving(() => saveApiKey(studio, key)),
    saveOpenaiKey: (key) => saving(() => saveOpenaiKey(studio, key)),
    // Writes the same key as `saveProviderKey` with the id `atlas`.
    saveAtlasKey: (key) => saving(() => saveProviderKey(studio, 'atlas', key)),
    elevenlabsSaveKey: (key) => saving(() => saveProviderKey(studio, 'elevenlabs', key)),
    saveProviderKey: (id, key) => withProvider(id, () => saving(() => saveProviderKey(studio, id, key))),

    testApiKey: () => testing('key', loadApiKey(studio), testApiKey),
    testOpenaiKey: () => testing('OpenAI key', loadOpenaiKey(studio), testOpenaiKey),
    // `getAdapter` must know `atlas`: its `testKey` is looked up before `testing` sees whether
    // there is a key.
    testAtlasKey: () => testing('Atlas key', loadProviderKey(studio, 'atlas'), getAdapter('atlas')!.testKey),
    elevenlabsTestKey: () => testing('ElevenLabs key', loadProviderKey(studio, 'elevenlabs'), testElevenlabsKey),
    // `testKey` is taken off its adapter and called alone, so it cannot rely on `this`.
    testProviderKey: (id) =>
      withProvider(id, ({ label, testKey }) => testing(`${label} key`, loadProviderKey(studio, id), testKey)),

    /** Lets a page try a typed key first, so that a mistyped one never replaces one that works. */
    testProviderKeyValue: (id, key) =>
      withProvider(id, async ({ testKey }) => {
        // Trimmed first, so that the key tried is the one that would be stored.
        const typed = asText(key).trim();
        return typed ? testKey(web, typed) : refuse('No key entered');
      }),
  };
}
