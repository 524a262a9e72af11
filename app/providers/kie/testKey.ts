import { refuse } from '../../core/answers.ts';
import { asText, textOrEmpty, valueAt } from '../../core/values.ts';
import { invalidKey, isKeyRefused, keyTest } from '../keyTest.ts';
import { httpRequest, quoted } from '../../net/request.ts';
import { identity } from './identity.ts';

export const authHeaders = (apiKey: string) => ({ Authorization: `Bearer ${apiKey}` });

/** What an answer says went wrong; a failure may come with the status of a success. */
export function kieErr(body: unknown): string {
  if (body == null) return 'no response body';
  const message = textOrEmpty(valueAt(body, 'msg'));
  const code = asText(valueAt(body, 'code'));
  return message ? message + (code && ` (code ${code})`) : quoted(body, 300);
}

/** Reads the account's balance, which costs nothing. */
export const testKey = keyTest(async ({ kie }, apiKey) => {
  const { statusCode, body } = await httpRequest({ url: `${kie}/api/v1/chat/credit`, headers: authHeaders(apiKey) });
  if (isKeyRefused(statusCode)) return invalidKey(identity.label, statusCode);
  if (valueAt(body, 'code') !== 200) return refuse(kieErr(body));
  const credits = valueAt(body, 'data');
  if (typeof credits !== 'number') return refuse(`Unexpected answer: ${kieErr(body)}`);
  return { ok: true, credits, note: `${credits} credits` };
});
