import type { Handlers } from '../bridge/requests/index.ts';
import { adapterIds, allModels } from '../providers/index.ts';
import type { ImageModelEntry } from '../providers/types.ts';
import type { Machine, Studio } from '../studio.ts';
import { configuredProviderIds } from './keyVault.ts';

/** Offered without a key as well, so that nobody faces an empty list. */
const ALWAYS_OFFERED = 'atlas';

type Vault = Pick<Machine, 'platform' | 'userData'>;

/** The image models that can be paid for. */
export const payableImageModels = (vault: Vault): ImageModelEntry[] => allModels(configuredProviderIds(vault));

/** The image models that can be chosen with the keys there are. */
export function offeredImageModels(vault: Vault): ImageModelEntry[] {
  const configured = configuredProviderIds(vault);
  return allModels(adapterIds().filter((id) => id === ALWAYS_OFFERED || configured.includes(id)));
}

export const modelListHandlers = (studio: Studio): Handlers<'listImageModels'> => ({
  listImageModels: () => offeredImageModels(studio),
});
