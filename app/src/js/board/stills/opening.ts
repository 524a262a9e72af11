import type { ImageModelEntry } from '../../../../providers/types.ts';
import type { SettingsSnapshot } from '../../../../settings/types.ts';
import { api } from '../../common/api.ts';
import { ask } from '../../common/questions.ts';
import { toSettings } from '../persistence/index.ts';

/** What a dialog that makes pictures knows when it opens. */
export type Offer = { models: readonly ImageModelEntry[]; settings: SettingsSnapshot };

/** Asked for at every opening, since keys and defaults may have changed in the settings. */
export async function loadOffer(): Promise<Offer> {
  const [settings, all] = await Promise.all([api.getSettings(), api.listImageModels()]);
  const models = all.filter(({ provider }) => settings.providers[provider]);
  return { settings, models };
}

/** For dialogs that are of no use without a key: nothing, once the user was led to where keys are entered. */
export async function offerWithKey(): Promise<Offer | undefined> {
  const offer = await loadOffer();
  if (Object.values(offer.settings.providers).includes(true)) return offer;
  const goes = await ask({
    title: 'No image-generation key set (Atlas or fal)',
    message: 'Open Settings now?',
    yes: 'Open Settings',
  });
  if (goes) await toSettings();
  return undefined;
}
