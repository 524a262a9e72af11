/*
 * Checks calls to Claude from the request body to the finished answer, then how failures are
 * sorted and what a call costs. The claude helper sets up the services of the test support: reply
 * lays down answers for messages that match a pattern, asked collects the requests that arrive,
 * and waits collects the pauses between tries. The last tests need no service and hand made-up
 * errors and token counts straight to the functions.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { stillClock } from '../../test/support/clock.ts';
import { when } from '../../test/support/gate.ts';
import { languageModels, type Reply } from '../../test/support/languageModels.ts';
import { SERVICES } from '../core/services.ts';
import { callSimple, createMessage } from './claude.ts';
import { estimateCost } from './costs.ts';
import { failure, isTransientApiError, wouldFailAny } from './failures.ts';
import { withApiRetry } from './retry.ts';

async function claude(t: Parameters<typeof languageModels>[0]) {
  const models = await languageModels(t);
  const waits: number[] = [];
  // The services of the test support come last and so replace the real ones. wait only notes its
  // milliseconds, so pauses of 1, 2 and 4 seconds take no time and can still be compared.
  const web = { services: { ...SERVICES, ...models.services }, wait: async (ms: number) => void waits.push(ms) };
  // What a test gives comes last, so it can replace even the key and the message.
  const ask = (given: object = {}) => callSimple(web, { apiKey: 'sk-secret-key', userMessage: 'Hello', ...given });
  return { ...models, web, waits, ask };
}

test('a question is sent as it is, with room to think for the models that do', async (t) => {
  const { reply, ask, asked } = await claude(t);
  reply(/Hello/, { thinking: ['The user', ' greets'], text: 'Grüße 🎬' });
  const picture = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } };
  const content = [picture, { type: 'text', text: 'Hello' }];

  // A maxTokens of 0 counts as not given: the body below carries 200, and the default model as
  // well.
  const { text, usage } = await ask({ systemPrompt: 'You are …', maxTokens: 0, userMessage: content });
  assert.deepEqual([text, usage.output_tokens], ['Grüße 🎬', 212]);
  assert.equal(asked[0]?.headers['x-api-key'], 'sk-secret-key');
  assert.deepEqual(asked[0]?.body, {
    model: 'claude-haiku-4-5',
    max_tokens: 200,
    system: [{ type: 'text', text: 'You are …', cache_control: { type: 'ephemeral' } }],
    messages: [{ role: 'user', content }],
    stream: true,
  });

  // Thinking uses up the same allowance as the answer, so a request for 300 tokens must go out
  // with more than 10,000. A model name nobody knows is treated as one that thinks.
  for (const model of ['claude-opus-5', 'claude-of-tomorrow']) {
    await ask({ model, maxTokens: 300 });
    assert.ok(Number(asked.at(-1)?.body.max_tokens) > 10_000, model);
  }
  // The second request had no system prompt, so the field must be absent, not empty.
  assert.ok(!('system' in asked[1]!.body));
  await assert.rejects(ask({ apiKey: '' }), { message: 'No API key set.' });
});

test('a tool is called with what came in pieces', async (t) => {
  const { reply, web } = await claude(t);
  const call = { type: 'tool_use', id: 'toolu_01A', name: 'list_shots', input: { scene: 2 } };
  // The second call has no arguments and must still come back with an empty object as its input.
  reply(/./, { thinking: ['Look first'], text: 'One moment.', blocks: [call, { ...call, input: {} }] });
  const request = { model: 'claude-opus-5-5', max_tokens: 9000, messages: [{ role: 'user', content: 'How many?' }] };
  const { content, stop_reason: end } = await createMessage(web, 'key', request);
  assert.equal(end, 'tool_use');
  assert.deepEqual(content[0], { type: 'thinking', thinking: 'Look first', signature: 'EqoBCkgIAR' });
  // Thinking and text take the first two places; the tool calls follow in the order they were
  // sent.
  assert.deepEqual(content.slice(2), [call, { ...call, input: {} }]);
});

test('what fails for a moment is asked again, what is for good is not', async (t) => {
  const { reply, ask, asked, waits } = await claude(t);
  const overloaded: Reply = { error: { status: 529, type: 'overloaded_error', message: 'Overloaded' } };
  // Each row holds the replies, the expected pauses and the text or error at the end. Pauses
  // double from 1000, and after three of them the error is passed on. A retryAfter of 17 seconds
  // is obeyed, one of 3600 is not and gives the usual 1000. Status outweighs wording: 429 is tried
  // again although it mentions payment, 402 is not although it mentions a rate limit.
  const cases: [replies: Reply[], waits: number[], outcome: string][] = [
    [[overloaded, overloaded, overloaded, overloaded], [1000, 2000, 4000], 'Overloaded'],
    [[{ error: { status: 429, type: 'rate_limit_error', message: 'Add a payment method for more', retryAfter: 17 } }, { text: 'ok' }], [17_000], 'ok'],
    [[{ error: { status: 429, type: 'rate_limit_error', message: 'Slow', retryAfter: 3600 } }, { text: 'ok' }], [1000], 'ok'],
    [[{ error: { type: 'overloaded_error', message: 'Overloaded' } }, { text: 'ok' }], [1000], 'ok'],
    [[{ text: 'A long answer', breaksOff: true }, { text: 'ok' }], [1000], 'ok'],
    [[{ text: 'A long answer', breaksOff: true }], [1000, 2000, 4000], 'The connection broke off in the middle of the answer.'],
    [[{ error: { status: 402, type: 'billing_error', message: 'Too many unpaid requests: rate limit' } }], [], 'Too many unpaid requests: rate limit'],
    [[{ error: { status: 400, type: 'invalid_request_error', message: 'Wrong field' } }], [], 'Wrong field'],
    [[{ refused: true }], [], 'The model declined to answer this request. Reword the text and try again.'],
  ];
  for (const [replies, waited, outcome] of cases) {
    // Emptied in place, because the helper goes on writing to these same arrays.
    waits.length = asked.length = 0;
    reply(/Hello/, ...(replies as [Reply]));
    // Answer and error message become one string, so a single column can hold either outcome.
    const told = await ask().then(({ text }) => text, (error: Error) => error.message);
    // Every pause is followed by one more try, hence one request more than there are pauses.
    assert.deepEqual([told, waits, asked.length], [outcome, waited, waited.length + 1]);
  }
});

test('whoever watches the tries can’t end them', async (t) => {
  const { web } = await claude(t);
  let tries = 0;
  const work = async (): Promise<string> => {
    // Fails twice and succeeds on the third try, so onRetry throws in between and must not stop
    // the work.
    if ((tries += 1) < 3) throw new Error('Overloaded');
    return 'ok';
  };
  const onRetry = (): void => {
    throw new Error('the page is gone');
  };
  assert.equal(await withApiRetry(web, work, { onRetry }), 'ok');
});

test('a dead connection and a stopped call are not waited for, nor asked again', async (t) => {
  const { reply, ask, asked } = await claude(t);
  const clock = stillClock(t);
  reply(/Hello/, { text: 'Never', hangs: true });
  const dead = ask();
  // The clock may move only once the request has arrived; otherwise the time could pass before the
  // call is waiting for its answer.
  await when(() => asked.length);
  clock.moveOn(120_000);
  await assert.rejects(dead, { idleTimeout: true, message: /stalled/ });
  assert.equal(asked.length, 1);

  const stop = new AbortController();
  reply(/Hello/, () => {
    // Put off until the reply has been handed over, so that the stop meets a call already under
    // way.
    setImmediate(() => stop.abort());
    return { text: 'Never', hangs: true };
  });
  await assert.rejects(ask({ signal: stop.signal }), { cancelled: true, message: 'cancelled' });
  await assert.rejects(ask({ signal: stop.signal }), { cancelled: true });
  // One request from the dead call and one from the call stopped midway. The last call began with
  // its signal already aborted and sent nothing.
  assert.equal(asked.length, 2);
});

test('a lost connection is told by its cause', () => {
  const lost = new Error('Connection error.', { cause: Object.assign(new Error('read'), { code: 'ECONNRESET' }) });
  assert.equal(isTransientApiError(lost), true);
  // A cancelled call is not transient even with status 529, nor is a used-up quota with 429,
  // though both statuses are otherwise tried again.
  assert.equal(isTransientApiError(Object.assign(new Error('cancelled'), { cancelled: true, status: 529 })), false);
  assert.equal(isTransientApiError(Object.assign(new Error('insufficient_quota'), { status: 429 })), false);
});

test('what is wrong with a request is told from what would have met any other', () => {
  const refused = (status: number, type: string, message = 'No.') => Object.assign(new Error(message), { status, type });
  // True means that the key, the account, the load or the connection is to blame, so another
  // request would fail as well. Status 400 stands on both sides, and there the message decides. An
  // answer that merely quotes "overload" must not count, while a wrapped error is judged by the
  // 401 of its cause.
  const cases: [error: unknown, wouldFail: boolean][] = [
    [refused(400, 'invalid_request_error'), false],
    [refused(413, 'request_too_large'), false],
    [failure('cut off', { truncated: true }), false],
    [new Error('The answer is no JSON: {"desc": "a temporary overload"'), false],
    [Object.assign(new Error('No.'), { status: undefined, type: 'invalid_request_error' }), false],
    [refused(400, 'invalid_request_error', 'Your credit balance is too low to access the API.'), true],
    [refused(400, 'invalid_request_error', 'You have reached your specified API usage limits.'), true],
    [refused(402, 'billing_error'), true],
    [refused(401, 'authentication_error'), true],
    [refused(529, 'overloaded_error'), true],
    [Object.assign(new Error('Overloaded'), { type: 'overloaded_error' }), true],
    [new Error('OpenAI: invalid API key.', { cause: refused(401, 'invalid_request_error') }), true],
    [Object.assign(new Error('connect'), { code: 'ECONNREFUSED' }), true],
    [failure('stalled', { idleTimeout: true }), true],
  ];
  // The error text is the assertion message, so a failing row can be recognised.
  for (const [error, wouldFail] of cases) assert.equal(wouldFailAny(error), wouldFail, String(error));
});

test('a call costs what was read, from the cache too, and what was written', () => {
  const prices = { costIn: 3, costOut: 15 };
  assert.deepEqual(estimateCost(undefined, prices), { input: 0, output: 0, total: 0 });
  // Prices are per million tokens. Fresh, cache-written and cache-read input add up to 2,000,000,
  // which at 3 makes 6; the output adds 15, so the total is 21.
  const usage = { input_tokens: 500_000, cache_creation_input_tokens: 500_000, cache_read_input_tokens: 1_000_000, output_tokens: 1_000_000 };
  assert.deepEqual(estimateCost(usage, prices), { input: 6, output: 15, total: 21 });
});
