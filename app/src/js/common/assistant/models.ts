import { byId } from '../elements.ts';
import { readPreference, writePreference } from '../preferences.ts';
import { toast } from '../toast.ts';

/** The language models that can drive the assistant; the main process finds the service by the key. */
export const AGENT_MODELS = Object.freeze([
  { v: 'claude-sonnet-5-5', t: 'Claude Sonnet 5.5 (newest)' },
  { v: 'claude-opus-5-5', t: 'Claude Opus 5.5' },
  { v: 'claude-fable-5-2', t: 'Claude Fable 5.2' },
  { v: 'claude-haiku-5-5', t: 'Claude Haiku 5.5' },
  { v: 'claude-sonnet-5', t: 'Claude Sonnet 5 (recommended)' },
  { v: 'claude-sonnet-4-6', t: 'Claude Sonnet 4.6' },
  { v: 'claude-opus-5', t: 'Claude Opus 5' },
  // Films and settings hold the older key.
  { v: 'claude-opus-4-7', t: 'Claude Opus 4.8' },
  { v: 'claude-haiku-4', t: 'Claude Haiku' },
  { v: 'gpt-6.1-sol', t: 'GPT-6.1 Sol' },
  { v: 'gpt-4.1', t: 'GPT-4.1' },
  { v: 'gpt-4o', t: 'GPT-4o' },
]);

const AGENT_MODEL_KEY = 'zemro-agent-model';

const modelOf = (key: string) => AGENT_MODELS.find(({ v }) => v === key);

/** The key of the model that somebody has chosen. */
export const chosenModel = (): string => modelOf(readPreference(AGENT_MODEL_KEY))?.v ?? '';

/** The picker names who takes the next message, also while nobody has chosen, when that hangs on the keys there are. */
export function showModel(usual: string): void {
  byId<HTMLSelectElement>('agent-model').value = chosenModel() || usual;
}

export function agentSetModel(key: string): void {
  const model = modelOf(key);
  if (!model) return;
  writePreference(AGENT_MODEL_KEY, key);
  toast(`🤖 Agent now runs on ${model.t}${/^gpt/i.test(key) ? ' — needs the OpenAI key in Settings.' : '.'}`);
}
