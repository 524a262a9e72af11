/*
 * Tests an API key by asking for the account's credit balance. The outcome is decided in steps: an
 * HTTP status that refuses the key, then the code inside the body, then the type of the balance
 * itself.
 */
import { refuse } from '../../core/answers.ts';
import { valueAt } from '../../core/values.ts';
import { invalidKey, isKeyRefused, keyTest } from '../keyTest.ts';
import { httpRequest } from '../../net/request.ts';
import { identity } from './identity.ts';
import { authHeaders, kieErr } from './tasks.ts';

/** Reads the account's balance, which costs nothing. */
export const testKey = keyTest(async ({ services: { kie } }, apiKey) => {
  const { statusCode, body } = await httpRequest({ url: `${kie}/api/v1/chat/credit`, headers: authHeaders(apiKey) });
  if (isKeyRefused(statusCode)) return invalidKey(identity.label, statusCode);
  // The body carries its own code, so the HTTP status alone doesn't prove success.
  if (valueAt(body, 'code') !== 200) return refuse(kieErr(body));
  const credits = valueAt(body, 'data');
  if (typeof credits !== 'number') return refuse(`Unexpected answer: ${kieErr(body)}`);
  return { ok: true, credits, note: `${credits} credits` };
});
