import { loadOffer, type Offer } from '../../common/modelOffer.ts';
import { ask } from '../../common/questions.ts';
import { toSettings } from '../persistence/index.ts';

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
