import { isClaudeKey, MODELS as CLAUDE } from './claudeModels.ts';
import { isOpenaiKey, MODELS as OPENAI } from './openaiModels.ts';

/** A service's own name for a model. An older key leads to the one that took its place; one that no table knows is asked for as it is called. */
export function modelId(key: string): string {
  if (isClaudeKey(key)) return CLAUDE[key].id;
  return isOpenaiKey(key) ? OPENAI[key].id : key;
}
