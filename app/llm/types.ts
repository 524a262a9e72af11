import type { Services } from '../core/services.ts';
import type { Dict } from '../core/values.ts';

/** What a call needs of the studio. */
export type ModelWeb = {
  services: Services;
  wait: (ms: number, signal?: AbortSignal) => Promise<void>;
  /** How long an answer may stay silent. */
  silenceMs?: number;
};

/** A row of a catalogue: prices in dollars per million tokens, for estimates only. */
export type TextModel = { id: string; label: string; costIn: number; costOut: number };

/** What a service counted; other counts it adds ride along. */
export type TokenUsage = Dict & { input_tokens?: number; output_tokens?: number };
export type CostEstimate = { input: number; output: number; total: number };

/** A message of a conversation: a text, or blocks such as a picture followed by a text. */
export type Content = string | readonly Dict[];
