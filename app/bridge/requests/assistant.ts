import type { AgentHistory, AgentSpend, AgentWish } from '../../agent/types.ts';
import type { Answer } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import { request } from './channel.ts';

/** The assistant. */
export const ASSISTANT_REQUESTS = {
  agentSend: request<(wish: AgentWish) => Answer>('agent:send'),
  agentStop: request<() => Answer>('agent:stop'),
  agentReset: request<() => Answer>('agent:reset'),
  agentHistory: request<() => AgentHistory>('agent:history'),
  agentConfirm: request<(answer: { reqId: string; approved: boolean }) => Answer<Dict>>('agent:confirm'),
  agentSpend: request<() => AgentSpend>('agent:spend'),
  agentTranscribe: request<(recording: { buffer: ArrayBuffer; mime: string }) => Answer<{ text: string }>>('agent:transcribe'),
};
