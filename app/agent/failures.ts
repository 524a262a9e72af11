/*
 * Turns an error from a model provider's API into the text the user reads. An error about credit
 * or a rejected key gets fixed advice, looked up by provider and kind in a frozen table; other
 * errors keep their own message. Credit is tested before the key, so an error that fits both gets
 * the credit advice.
 */
import { messageOf } from '../core/answers.ts';
import { valueAt } from '../core/values.ts';
import { isBusy, lacksCredit } from '../llm/failures.ts';
import type { AgentProvider } from './types.ts';

const OPENAI_PAGE = 'platform.openai.com';
const CLAUDE_PAGE = 'console.anthropic.com';

type Advice = Record<'credit' | 'key', string>;

/** What only the user can put right, and where. */
const ADVICE: Readonly<Record<AgentProvider, Advice>> = Object.freeze({
  openai: {
    credit:
      `The agent runs on GPT via your OpenAI API account, and that account is out of credit/quota. Add a payment method and buy credits at ${OPENAI_PAGE} ` +
      '→ Settings → Billing, then try again. A ChatGPT Plus subscription does NOT include API credits. (Image/video generation is unaffected — ' +
      'it bills your Atlas/kie account.)',
    key: `Your OpenAI API key was rejected. Open Settings → API Keys and paste a valid key from ${OPENAI_PAGE}.`,
  },
  anthropic: {
    credit:
      'The agent runs on Claude via your Anthropic API account, and that account is OUT OF CREDIT (Anthropic returned "credit balance too low"). ' +
      `Add credit at ${CLAUDE_PAGE} → Plans & Billing, then try again. This is separate from any subscription to claude.ai or Claude Code. ` +
      '(Image and video generation are unaffected — they bill your Atlas/kie account, not Anthropic.)',
    key:
      `Your Anthropic (Claude) API key was rejected. Open Settings → API Keys and paste a valid key from ${CLAUDE_PAGE}. ` +
      'A subscription to claude.ai or Claude Code does NOT include API access — the API is billed separately.',
  },
});

/**
 * The word boundaries around 402 keep longer numbers out: "error 402" matches, "id 14025" does
 * not.
 */
const CREDIT = /credit balance|insufficient|quota|billing|payment|\b402\b|too low/i;
/**
 * With the s flag the dots also cross line breaks, so "invalid" and "api key" may stand on
 * different lines of one message.
 */
const KEY = /\b401\b|authentication_error|invalid x-api-key|unauthorized|invalid.*api.?key/is;

/** Why a turn failed, in the user's words. A busy service may well invite its user to add a payment method. */
export function apiErrorText(error: unknown, provider: AgentProvider): string {
  const message = messageOf(error);
  // A finding of lacksCredit holds even for a busy service; only the match on wording gives way to
  // isBusy.
  if (lacksCredit(error) || (!isBusy(error) && CREDIT.test(message))) return ADVICE[provider].credit;
  return KEY.test(message) || valueAt(error, 'status') === 401 ? ADVICE[provider].key : message;
}
