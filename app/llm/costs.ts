import type { CostEstimate, TextModel, TokenUsage } from './types.ts';

const MILLION = 1_000_000;

/** What a call cost in dollars. Anthropic counts what goes through its cache apart from the rest of the input. */
export function estimateCost(usage: TokenUsage | undefined, { costIn, costOut }: Pick<TextModel, 'costIn' | 'costOut'>): CostEstimate {
  const counted = ['input_tokens', 'cache_creation_input_tokens', 'cache_read_input_tokens'].map((name) => Number(usage?.[name] ?? 0));
  const input = (counted.reduce((sum, tokens) => sum + tokens, 0) / MILLION) * costIn;
  const output = ((usage?.output_tokens ?? 0) / MILLION) * costOut;
  return { input, output, total: input + output };
}
