import assert from 'node:assert/strict';
import { test } from 'node:test';
import { standIn, type Told } from '../../test/support/standIn.ts';
import { SERVICES } from '../core/services.ts';
import { isNotBegun, isPointless, keepingJob, orderBytes, pointless, sendOrder } from './orders.ts';
import { jobFailed } from './poll.ts';
import { openWeb, UNSTOPPED, type Run } from './web.ts';

const patient = openWeb(SERVICES, 0);

test('an order turned away for its haste goes out again, until the service or the user has had enough', async (t) => {
  const busy: Told = { status: 429, body: { detail: 'slow down' } };
  // Used up in order: the first order takes two refusals and the sound, the second the five
  // refusals left. It then answers the last 429 instead of throwing.
  const answers: Told[] = [busy, busy, { body: 'sound' }, busy, busy, busy, busy, busy];
  const { address, asked } = await standIn(t, () => answers[asked.length - 1]!);
  const order = { method: 'POST', url: address } as const;
  assert.equal(String((await orderBytes(patient, order, {}, UNSTOPPED)).bytes), 'sound');
  assert.equal((await sendOrder(patient, order, {}, UNSTOPPED)).statusCode, 429);
  // Already aborted, so no request goes out and the count below stays at 8.
  await assert.rejects(sendOrder(patient, order, {}, { ...UNSTOPPED, signal: AbortSignal.abort() }), isNotBegun);
  assert.equal(asked.length, answers.length);
  // Stopped while the service asks for patience.
  answers.push(busy);
  // Stopping becomes true once the ninth request has arrived, so the order ends after a single
  // refusal.
  await assert.rejects(sendOrder(patient, order, {}, { isStopping: () => asked.length === answers.length }), isNotBegun);
  assert.equal(asked.length, answers.length);
});

test('whatever loses a result that is paid for begins with the number of its job', async () => {
  const logged: string[] = [];
  const web = { ...patient, log: (line: string) => void logged.push(line) };
  const run: Run = { ...UNSTOPPED, signal: new AbortController().signal, onProgress: () => undefined };
  // Plays a job that fails, and answers the message that comes out. keepingJob learns the number
  // only through onProgress, so without a requestId the message stays as it was.
  const after = (failure: Error, requestId?: string) =>
    keepingJob(web, 'Veo for S01', run, async ({ onProgress }) => {
      if (requestId) onProgress({ phase: 'submitted', requestId });
      throw failure;
    }).catch((error: Error) => error.message);
  // The number goes in front, but behind "File write error: ". It is not repeated where the
  // message already gives it, though a file name in an address does not count as that. A job that
  // failed at the service has no result to lose, so its message stays bare.
  const cases: [failure: Error, message: string][] = [
    [new Error('Poll failed: HTTP 401'), 'Job p-7 — Poll failed: HTTP 401'],
    [new Error('File write error: The disk is full.'), 'File write error: Job p-7 — The disk is full.'],
    [new Error('Too late. Keep this id: p-7'), 'Too late. Keep this id: p-7'],
    [new Error('Request error: cut off — URL: https://files.example/p-7.jpg'), 'Job p-7 — Request error: cut off — URL: https://files.example/p-7.jpg'],
    [jobFailed('too dark'), 'too dark'],
  ];
  for (const [failure, message] of cases) assert.equal(await after(failure, 'p-7'), message);
  assert.deepEqual(logged, cases.map(() => 'Veo for S01: job p-7'));
  assert.equal(await after(new Error('Submit failed')), 'Submit failed');
});

test('an empty account is known behind what was tried with it', () => {
  // The mark is found through the cause; the wording alone, as in the next check, does not count.
  assert.ok(isPointless(new Error('The picture could not be uploaded', { cause: pointless('No credits') })));
  assert.ok(!isPointless(new Error('No credits')));
});
