import type { Handlers } from '../bridge/requests/index.ts';
import { adapterIds, allModels } from '../providers/index.ts';
import type { Studio } from '../studio.ts';
import { configuredProviderIds } from './keyVault.ts';

/** Listed without a key as well, so that nobody faces an empty list. */
const ALWAYS_LISTED = 'atlas';

export const modelListHandlers = (studio: Studio): Handlers<'listImageModels'> => ({
  listImageModels() {
    const configured = configuredProviderIds(studio);
    return allModels(adapterIds().filter((id) => id === ALWAYS_LISTED || configured.includes(id)));
  },
});
