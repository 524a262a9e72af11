/*
 * Runs pollJob against a scripted list of answers, with waits that pass at once, and checks what
 * it returns, reports and counts. The helper turns each short entry into a service answer or a
 * thrown error, and hands back a result or a failure's message in the same field, so both kinds of
 * ending compare alike. The last test leaves the script aside and cancels a real wait.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Dict } from '../core/values.ts';
import { pollJob } from './poll.ts';
import type { JsonAnswer } from './request.ts';
import { sleep, UNSTOPPED } from './web.ts';

type Told = number | Error | string;

/** What a guard before the service answers in its place. */
const PAGE = 403;

/** Polls a job that is told about in this order, the last answer again and again. */
async function poll(told: Told[], attempts = 3) {
  const steps: Dict[] = [];
  let asked = 0;
  const ask = async (): Promise<JsonAnswer> => {
    // Past the end of the list the index stays on the last entry, so ['running'] is a job that
    // never ends.
    const answer = told[Math.min(asked++, told.length - 1)]!;
    if (answer instanceof Error) throw answer;
    return typeof answer === 'number'
      ? { statusCode: answer, headers: {}, body: answer === PAGE ? { raw: '<html>Just a moment…</html>' } : { msg: 'busy' } }
      : { statusCode: 200, headers: {}, body: answer };
  };
  const result = await pollJob(
    { wait: async () => undefined },
    {
      label: 'Job',
      ask,
      attempts,
      // The finished job's result is the summed wait, which is how a test sees pauses that take no
      // time.
      read: ({ statusCode, body }, waitedMs) => {
        if (statusCode !== 200) throw new Error(`HTTP ${statusCode}`);
        return { status: String(body), result: body === 'done' ? waitedMs : undefined };
      },
      tooLate: (seconds) => `no end after ${seconds}s`,
    },
    { ...UNSTOPPED, signal: new AbortController().signal, onProgress: (step) => steps.push(step) },
  ).catch((error: Error) => error.message);
  return { result, steps, asked };
}

test('a job is asked about until it ends, past what fails for a moment', async () => {
  const lost = new Error('Request error: reset — host: x');
  // Seven failures follow 'running', and their pauses double: 1 + 2 + 4 + … + 64 = 127 intervals
  // of 2 s, after one ordinary interval. That is far past the limit of 12 s for three attempts,
  // but the limit is only looked at between attempts.
  const { result, steps } = await poll(['running', lost, 503, 429, PAGE, 302, lost, lost, 'done']);
  // Minutes without a network are no reason to give up what is paid for.
  assert.equal(result, 2_000 + 127 * 2_000);
  // Both retries belong to attempt 2: failures within one question use up none of the attempts.
  assert.deepEqual(steps.slice(0, 3), [
    { phase: 'polling', status: 'running', attempt: 1, maxAttempts: 3 },
    { phase: 'polling', status: 'retrying', attempt: 2, maxAttempts: 3, transientError: lost.message },
    { phase: 'polling', status: 'retrying', attempt: 2, maxAttempts: 3, httpStatus: 503 },
  ]);
  // Retries stop at the eighth failure, a 404 is not retried at all, and 20 attempts of 2 s make
  // the 40 s.
  const endings: [told: Told[], message: string, asked: number][] = [
    [[lost], `Job failed: network error after 8 retries — ${lost.message} — the provider may still finish and bill it`, 8],
    [[502], 'Job failed: HTTP 502 after 8 retries — {"msg":"busy"} — the provider may still finish and bill it', 8],
    [[404], 'HTTP 404', 1],
    [['running'], 'no end after 40s', 20],
  ];
  for (const [told, message, asked] of endings) {
    const ending = await poll(told, 20);
    assert.deepEqual([ending.result, ending.asked], [message, asked]);
  }
});

test('a cancel ends a wait at once', async () => {
  const stop = new AbortController();
  const waiting = sleep(60_000, stop.signal);
  stop.abort();
  await assert.rejects(waiting, { message: 'cancelled' });
  // A signal that has fired does not fire again, so a wait begun afterwards must look at its
  // state.
  await assert.rejects(sleep(60_000, stop.signal), { message: 'cancelled' });
});
