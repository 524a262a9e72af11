import type { ClaudeKey } from '../../../../llm/claudeModels.ts';
import type { OpenaiKey } from '../../../../llm/openaiModels.ts';
import { byId } from '../elements.ts';
import { readPreference, writePreference } from '../preferences.ts';
import { toast } from '../toast.ts';

/** The language models that can drive the assistant, as its picker names them; the main process finds the service by the key. */
export const AGENT_MODELS: Readonly<Record<ClaudeKey | OpenaiKey, string>> = Object.freeze({
  'claude-sonnet-5-5': 'Claude Sonnet 5.5 (newest)',
  'claude-opus-5-5': 'Claude Opus 5.5',
  'claude-fable-5-2': 'Claude Fable 5.2',
  'claude-haiku-5-5': 'Claude Haiku 5.5',
  'claude-sonnet-5': 'Claude Sonnet 5 (recommended)',
  'claude-sonnet-4-6': 'Claude Sonnet 4.6',
  'claude-opus-5': 'Claude Opus 5',
  // Films and settings hold the older key.
  'claude-opus-4-7': 'Claude Opus 4.8',
  'claude-haiku-4': 'Claude Haiku',
  'gpt-6.1-sol': 'GPT-6.1 Sol',
  'gpt-4.1': 'GPT-4.1',
  'gpt-4o': 'GPT-4o',
});

const AGENT_MODEL_KEY = 'zemro-agent-model';

const isAgentModel = (key: string): key is keyof typeof AGENT_MODELS => Object.hasOwn(AGENT_MODELS, key);

/** The key of the model that somebody has chosen. */
export function chosenModel(): string {
  const key = readPreference(AGENT_MODEL_KEY);
  return isAgentModel(key) ? key : '';
}

/** The picker names who takes the next message, also while nobody has chosen, when that hangs on the keys there are. */
export function showModel(usual: string): void {
  byId<HTMLSelectElement>('agent-model').value = chosenModel() || usual;
}

export function agentSetModel(key: string): void {
  if (!isAgentModel(key)) return;
  writePreference(AGENT_MODEL_KEY, key);
  toast(`🤖 Agent now runs on ${AGENT_MODELS[key]}${/^gpt/i.test(key) ? ' — needs the OpenAI key in Settings.' : '.'}`);
}
