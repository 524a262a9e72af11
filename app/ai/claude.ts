/*
 * Sends one request at a time to the Anthropic messages endpoint, and builds the key check on the
 * same function. An answer other than 200 is thrown as a service error, so whoever awaits
 * createMessage holds a successful body, still untyped.
 */
import type { Services } from '../core/services.ts';
import { textOrEmpty, valueAt, type Dict } from '../core/values.ts';
import { keyTest } from '../providers/keyTest.ts';
import { serviceError } from '../net/serviceError.ts';
import { httpRequest } from '../net/request.ts';

const API_VERSION = '2023-06-01';

/** Asks for one message and waits for the whole of it. */
export async function createMessage({ anthropic }: Services, apiKey: string, request: Dict): Promise<unknown> {
  const headers = { 'x-api-key': apiKey, 'anthropic-version': API_VERSION };
  const answer = await httpRequest({ method: 'POST', url: `${anthropic}/v1/messages`, headers }, request);
  if (answer.statusCode !== 200) throw serviceError(answer);
  return answer.body;
}

export const testApiKey = keyTest(async (services, apiKey) => {
  // The check goes the way real requests go, with the reply capped at 10 tokens.
  const message = await createMessage(services, apiKey, {
    model: 'claude-haiku-4-5',
    max_tokens: 10,
    messages: [{ role: 'user', content: 'reply with: OK' }],
  });
  return { ok: true, model: textOrEmpty(valueAt(message, 'model')) };
});
