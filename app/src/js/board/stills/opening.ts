import { loadOffer, type Offer } from '../../common/modelOffer.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';

/** For dialogs that are of no use without a key: nothing, once the user was led to where keys are entered. */
export const offerWithKey = async (): Promise<Offer | undefined> => ((await hasKeyFor('stills')) ? loadOffer() : undefined);
