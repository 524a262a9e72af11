import type { ModelCategory } from '../types.ts';

/** Words in file names that tell what a model is; the first row that has one decides. */
const WORDS: readonly [ModelCategory, RegExp][] = [
  ['characters', /human|character|male|female|person|man|woman|figure/],
  ['vehicles', /car|vehicle|truck|bike|plane|ship/],
  ['cameras', /camera|alexa|red|imax|canon|sony/],
  ['lights', /light|lamp|flashlight/],
];

export const detectCategory = (name: string): ModelCategory =>
  WORDS.find(([, words]) => words.test(name.toLowerCase()))?.[0] ?? 'props';
