import type { TextModel } from './types.ts';

type ClaudeModel = TextModel & {
  /** Whether it thinks before it answers: on every call, unless the call says not to, or never. */
  thinks: 'always' | 'unless told' | 'never';
};

/** Claude's models by the key that settings and films hold; older keys lead to the model that took their place. */
export const MODELS = Object.freeze({
  'claude-opus-5-5': { id: 'claude-opus-5-5', label: 'Opus 5.5 (newest, best quality)', costIn: 4, costOut: 20, thinks: 'always' },
  'claude-fable-5-2': { id: 'claude-fable-5-2', label: 'Fable 5.2 (deepest reasoning, most expensive)', costIn: 8, costOut: 40, thinks: 'always' },
  'claude-sonnet-5-5': { id: 'claude-sonnet-5-5', label: 'Sonnet 5.5 (fast, affordable)', costIn: 2, costOut: 10, thinks: 'always' },
  'claude-haiku-5-5': { id: 'claude-haiku-5-5', label: 'Haiku 5.5 (fastest, cheapest)', costIn: 0.1, costOut: 0.5, thinks: 'always' },
  'claude-opus-5': { id: 'claude-opus-5', label: 'Opus 5', costIn: 5, costOut: 25, thinks: 'unless told' },
  'claude-opus-4-7': { id: 'claude-opus-4-8', label: 'Opus 4.8 (max quality)', costIn: 5, costOut: 25, thinks: 'never' },
  'claude-sonnet-5': { id: 'claude-sonnet-5', label: 'Sonnet 5', costIn: 2, costOut: 10, thinks: 'unless told' },
  'claude-sonnet-4-6': { id: 'claude-sonnet-4-6', label: 'Sonnet 4.6 (balanced)', costIn: 3, costOut: 15, thinks: 'never' },
  'claude-haiku-4': { id: 'claude-haiku-4-5', label: 'Haiku 4.5 (fast/cheap)', costIn: 1, costOut: 5, thinks: 'never' },
}) satisfies Readonly<Record<string, ClaudeModel>>;

export type ClaudeKey = keyof typeof MODELS;

export const isClaudeKey = (key: unknown): key is ClaudeKey => typeof key === 'string' && Object.hasOwn(MODELS, key);

export const claudeModel = (key: unknown, otherwise: ClaudeKey): TextModel => MODELS[isClaudeKey(key) ? key : otherwise];

/** A model that nobody has described here gets the room: without it, its answers could end before their first word. */
const thinking = (id: string): ClaudeModel['thinks'] => Object.values(MODELS).find((model) => model.id === id)?.thinks ?? 'always';

export const thinksAlways = (id: string): boolean => thinking(id) === 'always';

/** Thinking counts against the limit of an answer, and can use up a small one before the first word. */
export const roomToThink = (id: string, answerTokens: number): number =>
  thinking(id) === 'never' ? answerTokens : Math.max(16_000, answerTokens + 8_000);
