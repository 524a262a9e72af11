/*
 * Holds the pairs of value and label that the first step offers, and two helpers for model keys.
 * Values are strings, as the form keeps them. newInput falls back to 'en', 'detailed' and '2', so
 * these have to stay among them.
 */
import type { ClaudeKey } from '../../../../llm/claudeModels.ts';
import type { OpenaiKey } from '../../../../llm/openaiModels.ts';
import type { Choice } from '../../common/options.ts';

/** What can be chosen for the breakdown of a script. */

/** Whatever the settings can name: a model that is missing here would be replaced by the first one, without a word. */
const CLAUDE: Readonly<Record<ClaudeKey, string>> = {
  'claude-opus-5-5': 'Opus 5.5 (newest, best quality)',
  'claude-fable-5-2': 'Fable 5.2 (deepest reasoning, most expensive)',
  'claude-sonnet-5-5': 'Sonnet 5.5 (fast, affordable)',
  'claude-haiku-5-5': 'Haiku 5.5 (fastest, cheapest)',
  'claude-opus-5': 'Opus 5',
  'claude-opus-4-7': 'Opus 4.8',
  'claude-sonnet-5': 'Sonnet 5',
  'claude-sonnet-4-6': 'Sonnet 4.6',
  'claude-haiku-4': 'Haiku 4.5',
};

/**
 * 'gpt-6.1-sol' has to stay: usableModel falls back to it when apiKeySet is false and the wanted
 * model isn't one of these.
 */
const OPENAI: Readonly<Record<OpenaiKey, string>> = {
  'gpt-6.1-sol': 'GPT-6.1 Sol (newest)',
  'gpt-4.1': 'GPT-4.1 (stronger)',
  'gpt-4o': 'GPT-4o (fast)',
};

export const CLAUDE_MODELS: readonly Choice[] = Object.entries(CLAUDE);
export const OPENAI_MODELS: readonly Choice[] = Object.entries(OPENAI);

/**
 * A key that is in neither list comes back as it is.
 */
export const modelName = (key: string): string => [...CLAUDE_MODELS, ...OPENAI_MODELS].find(([value]) => value === key)?.[1] ?? key;

/**
 * Goes by how the key begins, not by the lists: 'gpt-4o' and 'o3' match, 'claude-opus-5' doesn't.
 */
export const isOpenai = (model: string): boolean => /^(gpt|o\d)/i.test(model);

export const LANGUAGES: readonly Choice[] = [
  ['en', 'English — recommended (image models prefer it)'],
  ['de', 'Deutsch'],
];

export const COVERAGE: readonly Choice[] = [
  ['balanced', 'Balanced (~8–15 shots/min)'],
  ['detailed', 'Detailed — every beat (recommended)'],
  ['maximum', 'Maximum — cover every line'],
];

export const ANGLES: readonly Choice[] = [
  ['1', 'Single angle — one shot per beat (classic)'],
  ['2', 'Varied — 2 angles on long beats (recommended)'],
  ['3', 'Full coverage — shot/reverse, 2–4 angles per beat'],
];
