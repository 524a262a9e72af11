import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { refuse } from '../core/answers.ts';
import { asText } from '../core/values.ts';
import { atomicWriteSync } from '../files/atomicWrite.ts';
import { adapterIds, keyStorageFile } from '../providers/index.ts';
import type { Machine } from '../studio.ts';
import { ANTHROPIC_KEY_FILE, OPENAI_KEY_FILE } from './keyFiles.ts';
import type { SavedKey } from './types.ts';

/**
 * The only way to a service's key. Nothing is kept in memory: a key that was stored, replaced or cleared counts from
 * its next use on. No key ever goes to a page.
 */
type Vault = Pick<Machine, 'platform' | 'userData'>;

/** A key that can't be read, such as one brought over from another computer, counts as none. */
function load({ platform: { secrets }, userData }: Vault, file: string): string {
  if (!secrets.available) return '';
  try {
    return secrets.decrypt(readFileSync(join(userData, file))).trim();
  } catch {
    return '';
  }
}

const NO_STORAGE = 'The secure storage of this computer is not available, so the key was not saved.';
const TO_INSTALL = 'Install gnome-keyring or KWallet, sign in to your desktop again, and start ZEMRO anew.';

/** Stores a key; an empty one clears what is stored, also while no secure storage is available. */
function save({ platform: { secrets, system }, userData }: Vault, file: string, key: unknown): SavedKey {
  const path = join(userData, file);
  const text = asText(key);
  if (!text) {
    rmSync(path, { force: true });
    return { ok: true, cleared: true };
  }
  if (!secrets.available) return refuse(system === 'linux' ? `${NO_STORAGE} ${TO_INSTALL}` : NO_STORAGE);
  atomicWriteSync(path, secrets.encrypt(text.trim()));
  return { ok: true, error: null };
}

export const loadApiKey = (vault: Vault): string => load(vault, ANTHROPIC_KEY_FILE);
export const loadOpenaiKey = (vault: Vault): string => load(vault, OPENAI_KEY_FILE);
/** The key of a provider of pictures, clips or speech. */
export const loadProviderKey = (vault: Vault, id: string): string => load(vault, keyStorageFile(id));

export const saveApiKey = (vault: Vault, key: unknown): SavedKey => save(vault, ANTHROPIC_KEY_FILE, key);
export const saveOpenaiKey = (vault: Vault, key: unknown): SavedKey => save(vault, OPENAI_KEY_FILE, key);
export const saveProviderKey = (vault: Vault, id: string, key: unknown): SavedKey => save(vault, keyStorageFile(id), key);

/** The providers of pictures that have a key, in the order of their registry. */
export const configuredProviderIds = (vault: Vault): string[] =>
  adapterIds().filter((id) => loadProviderKey(vault, id) !== '');

/** Every service with a key, those of pictures first. */
export const configuredServices = (vault: Vault): string[] => [
  ...configuredProviderIds(vault),
  ...(loadApiKey(vault) ? ['anthropic'] : []),
  ...(loadOpenaiKey(vault) ? ['openai'] : []),
  ...(loadProviderKey(vault, 'elevenlabs') ? ['elevenlabs'] : []),
];
