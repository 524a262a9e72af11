import type { Handlers } from '../bridge/requests/index.ts';
import type { AgentHistory, AgentSpend } from './types.ts';

/** What has been said to the assistant and by it, and what that has cost: nothing, as long as nobody speaks here. */
const conversation: AgentHistory = { rows: [], spent: 0, cap: null, isRunning: false, card: null };

export const conversationHandlers: Handlers<'agentHistory' | 'agentSpend'> = {
  agentHistory: () => conversation,
  agentSpend: (): AgentSpend => ({ spent: conversation.spent, cap: conversation.cap }),
};
