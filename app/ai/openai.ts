/*
 * Turns OpenAI failures into advice the user can act on, and checks a key by listing models. In
 * the key check, bad statuses and failed requests alike land in one catch, which refuses with the
 * text that friendlyOpenaiError picks from an ordered table.
 */
import { messageOf, refuse } from '../core/answers.ts';
import { valueAt } from '../core/values.ts';
import { keyTest } from '../providers/keyTest.ts';
import { serviceError } from '../net/serviceError.ts';
import { httpRequest } from '../net/request.ts';

/** What the user can do about a failure. The first that fits is told, so a busy service is not taken for an empty account. */
const ADVICE: readonly { status?: number; words: RegExp; tell: (message: string) => string }[] = [
  {
    words: /rate limit/i,
    tell: () => 'OpenAI rate limit reached — too many requests right now. Wait a few seconds and try again.',
  },
  {
    status: 429,
    words: /quota|billing/i,
    tell: () =>
      'OpenAI: no API credit available. Your OpenAI account has no usable API quota — add a payment method and buy credits at ' +
      'platform.openai.com → Settings → Billing. NOTE: a ChatGPT Plus subscription does NOT include API credits (the API is billed separately).',
  },
  {
    status: 401,
    words: /invalid.*api key|incorrect api key|authentication/is,
    tell: () => 'OpenAI: invalid API key. Re-check it in Settings → API Keys.',
  },
  {
    status: 404,
    words: /model.*(not found|does not exist)/is,
    tell: (message) => `OpenAI: model not available for this account. ${message}`,
  },
];

export function friendlyOpenaiError(error: unknown): string {
  const message = messageOf(error);
  // Either the status or the words are enough. The rate limit entry has no status; without the
  // first check, an error that has none either would match it, undefined being equal to undefined.
  const advice = ADVICE.find(({ status, words }) => (status && status === valueAt(error, 'status')) || words.test(message));
  return advice?.tell(message) ?? `OpenAI error: ${message}`;
}

/** Lists the account's models, which spends no tokens. */
export const testApiKey = keyTest(async ({ openai }, apiKey) => {
  try {
    const answer = await httpRequest({ url: `${openai}/v1/models`, headers: { Authorization: `Bearer ${apiKey}` } });
    if (answer.statusCode !== 200) throw serviceError(answer);
    // Listing models tries none of them, so a fixed word fills the model field.
    return { ok: true, model: 'openai' };
  } catch (error) {
    return refuse(friendlyOpenaiError(error));
  }
});
