import { isClaudeKey } from '../../llm/claudeModels.ts';
import { isOpenaiKey } from '../../llm/openaiModels.ts';
import { loadApiKey, loadOpenaiKey } from '../../settings/keyVault.ts';
import type { Machine } from '../../studio.ts';
import { isForOpenai } from './index.ts';

type Reader = {
  model: string;
  /** The key of the model's service; empty when there is none. */
  apiKey: string;
};

const USUAL = 'claude-opus-4-7';

const isListed = (model: string | null): model is string => isClaudeKey(model) || isOpenaiKey(model);

/**
 * Who reads a script: the model that is wished for, else the one chosen in the settings. Only a wish holds out for its
 * own key; without one, the service that has a key reads.
 */
export function scriptReader(machine: Machine, wished = ''): Reader {
  const readerFor = (model: string): Reader => ({ model, apiKey: isForOpenai(model) ? loadOpenaiKey(machine) : loadApiKey(machine) });
  if (isListed(wished)) return readerFor(wished);
  const stored = machine.database.getSetting('defaultModel');
  const usual = readerFor(isListed(stored) ? stored : USUAL);
  if (usual.apiKey) return usual;
  const other = readerFor(isForOpenai(usual.model) ? USUAL : 'gpt-6.1-sol');
  return other.apiKey ? other : usual;
}
