import { isClaudeKey } from '../../llm/claudeModels.ts';
import { isOpenaiKey } from '../../llm/openaiModels.ts';
import { loadApiKey, loadOpenaiKey } from '../../settings/keyVault.ts';
import { scriptModel } from '../../settings/settings.ts';
import type { Machine } from '../../studio.ts';
import { isForOpenai } from './index.ts';

type Reader = {
  model: string;
  /** The key of the model's service; empty when there is none. */
  apiKey: string;
};

/**
 * Who reads a script: the model that is wished for, else the one chosen in the settings. Only a wish holds out for its
 * own key; without one, the service that has a key reads.
 */
export function scriptReader(machine: Machine, wished = ''): Reader {
  const readerFor = (model: string): Reader => ({ model, apiKey: isForOpenai(model) ? loadOpenaiKey(machine) : loadApiKey(machine) });
  if (isClaudeKey(wished) || isOpenaiKey(wished)) return readerFor(wished);
  const usual = readerFor(scriptModel(machine));
  if (usual.apiKey) return usual;
  const other = readerFor(isForOpenai(usual.model) ? 'claude-opus-4-7' : 'gpt-6.1-sol');
  return other.apiKey ? other : usual;
}
