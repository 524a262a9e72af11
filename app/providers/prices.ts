import type { ImageModel, VideoModel } from './types.ts';

/**
 * What an order costs, for whoever sets limits to spending. The catalogues' figures order the models; some services have
 * been seen to charge more.
 */

const PER_IMAGE = [{ id: /^bytedance\/seedream-v5\.0-lite/, usd: 0.032 }];
const PER_SECOND = [
  { id: /^bytedance\/seedance-2\.0\//, usd: 0.24 },
  { id: /^google\/gemini-omni-flash\/video-edit/, usd: 0.14 },
];

type Priced = { readonly id: string; readonly cost: number };

const chargeFor = (prices: typeof PER_IMAGE, model: Priced): number => prices.find(({ id }) => id.test(model.id))?.usd ?? 0;

export const imagePrice = (model: Pick<ImageModel, 'id' | 'cost'>): number => Math.max(model.cost, chargeFor(PER_IMAGE, model));

/** A clip of some length. The catalogues name the price of one that is as long as the model makes it unasked. */
export function clipPrice(model: Priced & Pick<VideoModel, 'defaultDuration'> & { durations?: readonly number[] | null }, wanted?: number): number {
  const usual = model.defaultDuration ?? 5;
  // A model that offers no lengths isn't told any, and makes its own.
  const seconds = (model.durations && wanted) || usual;
  const times = Math.max(1, seconds / usual);
  return Math.max(model.cost * times, chargeFor(PER_SECOND, model) * seconds);
}

/** Of a credit that speech is paid with. */
export const VOICE_CREDIT_PRICE = 0.0003;
