import type { AgentHistory, AgentSpend } from '../../agent/types.ts';
import type { Answer } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import { request, type Ask } from './channel.ts';

/** The assistant. */
export const ASSISTANT_REQUESTS = {
  agentSend: request<(payload: Dict) => Answer<Dict>>('agent:send'),
  agentStop: request<Ask>('agent:stop'),
  agentReset: request<Ask>('agent:reset'),
  agentHistory: request<() => AgentHistory>('agent:history'),
  agentConfirm: request<(answer: { reqId: string; approved: boolean }) => Answer<Dict>>('agent:confirm'),
  agentSpend: request<() => AgentSpend>('agent:spend'),
  agentTranscribe: request<(recording: { buffer: ArrayBuffer; mime: string }) => Answer<Dict>>('agent:transcribe'),
};
