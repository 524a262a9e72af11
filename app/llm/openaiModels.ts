import type { TextModel } from './types.ts';

export type OpenaiModel = TextModel & {
  /** The most tokens of one answer, thinking included. */
  maxOut: number;
  /** Thinks before its first word, and sends nothing meanwhile. */
  thinks?: true;
};

/** By their keys, which tell the service: every other key is taken for one of Claude's. */
export const MODELS = Object.freeze({
  'gpt-6.1-sol': { id: 'gpt-6.1-sol', label: 'GPT-6.1 Sol (newest)', costIn: 2, costOut: 10, maxOut: 128_000, thinks: true },
  'gpt-4o': { id: 'gpt-4o', label: 'GPT-4o (fast)', costIn: 2.5, costOut: 10, maxOut: 16_384 },
  'gpt-4.1': { id: 'gpt-4.1', label: 'GPT-4.1 (stronger)', costIn: 2, costOut: 8, maxOut: 32_768 },
} satisfies Readonly<Record<`gpt-${string}`, OpenaiModel>>);

export type OpenaiKey = keyof typeof MODELS;

export const isOpenaiKey = (key: unknown): key is OpenaiKey => typeof key === 'string' && Object.hasOwn(MODELS, key);

export const openaiModel = (key: unknown): OpenaiModel => MODELS[isOpenaiKey(key) ? key : 'gpt-4o'];
