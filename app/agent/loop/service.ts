import type { ModelWeb } from '../../llm/types.ts';
import type { Dict } from '../../core/values.ts';
import type { AgentMessage, ContentBlock, ToolResultBlock } from '../types.ts';

/** What a model says in one call, in the form that the conversation is kept in. */
export type ModelReply = {
  content: ContentBlock[];
  /** Whether its last words are missing, it only pauses, or it declines. */
  stop_reason: string;
  usage: Dict | null;
};

/** All that a turn begins with. From then on it is only added to. */
export type Opening = {
  model: string;
  /** The standing instructions, and what is only true of this film. */
  base: string;
  brief: string;
  tools: readonly Dict[];
  /** The turns that have ended. */
  before: readonly AgentMessage[];
  asked: AgentMessage;
};

/** One turn's talk with one service, in the service's own form: what was sent and received stays as it was. */
export type Talk = {
  /** Asks for the next reply; on the last call no tool may be called any more. A call that fails changes nothing. */
  ask(mayCall: boolean): Promise<ModelReply>;
  answer(results: readonly ToolResultBlock[]): void;
};

export type OpenTalk = (web: ModelWeb, apiKey: string, opening: Opening, signal: AbortSignal) => Talk;

/** Thinking counts against it. */
export const MAX_TOKENS = 16_000;
