import type { ImageModelEntry } from '../../../providers/types.ts';
import type { SettingsSnapshot } from '../../../settings/types.ts';
import { api } from './api.ts';

/** What a page that makes pictures knows of the models. */
export type Offer = { models: readonly ImageModelEntry[]; settings: SettingsSnapshot };

/** Asked for at every opening, since keys and defaults may have changed in the settings. */
export async function loadOffer(): Promise<Offer> {
  const [settings, all] = await Promise.all([api.getSettings(), api.listImageModels()]);
  const models = all.filter(({ provider }) => settings.providers[provider]);
  return { settings, models };
}
