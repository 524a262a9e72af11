/*
 * Checks how OpenAI failures are worded, how recordings are sent and how a silent answer ends. The
 * wording is tested on errors made by hand. The other tests lay their own service addresses over
 * the usual ones and set a reply before they call.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { languageModels } from '../../test/support/languageModels.ts';
import { SERVICES } from '../core/services.ts';
import { createCompletion, friendlyOpenaiError, transcribeAudio } from './openai.ts';
import { openaiModel } from './openaiModels.ts';

test('a failure is told as what the user can do about it', () => {
  const cases: [status: number | undefined, message: string, told: RegExp][] = [
    [429, 'Rate limit reached for gpt-4o', /^OpenAI rate limit reached/],
    [429, 'Too many tokens', /^OpenAI: no API credit available/],
    [undefined, 'You exceeded your current quota', /^OpenAI: no API credit available/],
    [401, 'No', /^OpenAI: invalid API key/],
    [undefined, 'Invalid value for API key', /^OpenAI: invalid API key/],
    [404, 'Nothing here', /^OpenAI: model not available for this account\. Nothing here$/],
    [400, 'The model `gpt-9` does not exist', /^OpenAI: model not available for this account\. The model/],
    [500, 'Server error', /^OpenAI error: Server error$/],
  ];
  // The first advice that fits wins: a 429 that says "Rate limit" stops at the second entry, while
  // "Too many tokens" reaches the third by its status alone.
  for (const [status, message, told] of cases) {
    assert.match(friendlyOpenaiError(Object.assign(new Error(message), { status })), told);
  }
  // Type and words contradict each other here, and the type has to win: "billing" alone would lead
  // to the advice on credit.
  const named = (type: string, message: string) => friendlyOpenaiError(Object.assign(new Error(message), { status: 429, type }));
  assert.match(named('insufficient_quota', 'Rate limit'), /no API credit/);
  assert.match(named('rate_limit_exceeded', 'Add a payment method to your billing'), /rate limit reached/);
});

test('a recording is sent under a name that tells its kind', async (t) => {
  const { services, reply, asked } = await languageModels(t);
  const web = { services: { ...SERVICES, ...services } };
  reply(/^\s*$/, { text: ' Next shot, please. ' });
  const audio = new Uint8Array([1, 2, 3]);
  // The type is searched for a known part, so a codec after it does no harm; an empty one falls
  // back to webm.
  for (const [type, name] of [['audio/ogg;codecs=opus', 'audio.ogg'], ['audio/mpeg', 'audio.mp3'], ['', 'audio.webm']] as const) {
    assert.deepEqual(await transcribeAudio(web, 'sk-secret', audio, type), { ok: true, text: 'Next shot, please.' });
    const { raw, headers } = asked.at(-1)!;
    assert.ok(raw.includes(`filename="${name}"`) && raw.includes(`Content-Type: ${type || 'audio/webm'}`), raw);
    assert.equal(headers.authorization, 'Bearer sk-secret');
  }
  assert.deepEqual(await transcribeAudio(web, 'sk-secret', new Uint8Array()), { ok: false, error: 'Empty audio recording.' });
  // Still three, because an empty recording is refused before any request goes out.
  assert.equal(asked.length, 3);
});

test('an answer that stops coming is given up, with its own sentence', async (t) => {
  const { services, reply } = await languageModels(t);
  const web = { services: { ...SERVICES, ...services }, silenceMs: 200 };
  reply(/./, { text: 'x', hangs: true });
  const messages = [{ role: 'user', content: 'Hello' }];
  // The sentence takes its 2 minutes from the model, which doesn't think, and not from the 200 ms
  // waited here.
  await assert.rejects(createCompletion(web, 'key', openaiModel('gpt-4o'), { messages }), { idleTimeout: true, message: /OpenAI request stalled .* 2 minutes/ });
});
