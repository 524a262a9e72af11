/*
 * Tells whether a key works, by the cheapest question that can settle it. The balance is asked
 * first, and a test order follows only when that answer leaves the matter open.
 */
import { refuse } from '../../core/answers.ts';
import { isDict, valueAt } from '../../core/values.ts';
import { httpRequest, quoted } from '../../net/request.ts';
import { UNSTOPPED } from '../../net/web.ts';
import { invalidKey, keyTest } from '../keyTest.ts';
import { identity } from './identity.ts';
import { MODELS } from './imageModels.ts';
import { acceptedJob, authorised, postJob } from './jobs.ts';

/** Reads the account's balance, which is free. Where that is closed to the key, only a picture, which is billed, tells. */
export const testKey = keyTest(async (web, apiKey) => {
  const { statusCode, body } = await httpRequest({ url: `${web.services.atlas}/public/v1/balance`, headers: authorised(apiKey) });
  // A 200 alone is not enough: `available` has to be a record.
  if (statusCode === 200) return isDict(valueAt(body, 'available')) ? { ok: true } : refuse(`Unexpected answer: ${quoted(body, 200)}`);
  if (statusCode === 401) return invalidKey(identity.label, statusCode);
  // A busy or failing service says nothing about the key, so no picture is bought to find out.
  if (statusCode === 429 || statusCode >= 500) return refuse(`HTTP ${statusCode} — ${quoted(body, 200)}`);
  const model = MODELS.get('seedream-v5-lite')!.id;
  const job = { model, prompt: 'test', output_format: 'jpeg', enable_base64_output: false, size: '2048*2048' };
  const answer = await postJob(web, apiKey, 'generateImage', job, UNSTOPPED);
  // An accepted order proves the key; the picture itself is not waited for.
  return { ok: true, requestId: acceptedJob(answer, 'Atlas Submit failed', 'Atlas Submit: no request ID in response') };
});
