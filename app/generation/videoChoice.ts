import { allVideoModels, splitModelKey, videoAdapterIds, videoProviderForModelKey } from '../providers/index.ts';
import { loadProviderKey } from '../settings/keyVault.ts';
import type { Machine } from '../studio.ts';

type Vault = Pick<Machine, 'platform' | 'userData'>;

/** The providers whose clips are offered: those with a key, else the first, whose refusal then names the key to add. */
export function videoAdapterIdsForUser(vault: Vault): string[] {
  const ids = videoAdapterIds();
  const withKey = ids.filter((id) => loadProviderKey(vault, id));
  return withKey.length ? withKey : ids.slice(0, 1);
}

/** The same model at a provider that has a key, where the one that a stored choice names has none. */
export function videoKeyForConfigured(vault: Vault, modelKey: string, preferred = ''): string {
  const own = videoProviderForModelKey(modelKey);
  if (own && loadProviderKey(vault, own.id)) return modelKey;
  const same = allVideoModels(videoAdapterIdsForUser(vault)).filter(({ localKey }) => localKey === splitModelKey(modelKey).localKey);
  return (same.find(({ provider }) => provider === preferred) ?? same[0])?.key ?? modelKey;
}
