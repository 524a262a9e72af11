import assert from 'node:assert/strict';
import { test } from 'node:test';
import { failureOf, friendlyGenError, isTaken } from './failures.ts';

test('the words of a provider tell what to do about a failure', () => {
  const cases: [said: string, told: RegExp][] = [
    ['Output flagged by moderation', /content filter/],
    ['HTTP 429: quota exceeded for this minute', /^Provider busy/],
    ['HTTP 401: invalid api key', /^API key problem/],
    ['No fal key set.', /^API key problem/],
    ['403 User is locked. Reason: exhausted balance.', /^Out of credits/],
    ['Submit failed: HTTP 402 — {}', /^Out of credits/],
    ['401 Unauthorized: not enough credits', /^Out of credits/],
    ['HTTP 403', /^API key problem/],
    ['Atlas poll timeout — the job is still running at the provider and will be billed.', /^The order may be billed/],
    ['Request error: fetch failed — the order may have arrived, and be billed all the same', /^The order may be billed/],
    ['Job 7f3a — Download failed: HTTP 403 — URL: https://files.example/7f3a.jpg', /^It is made and paid for/],
    ['Job 7f3a — Request error: fetch failed — URL: https://files.example/7f3a.jpg — host: files.example', /^It is made and paid for/],
    ['Job 7f3a — Request error: fetch failed — host: files.example', /^The order may be billed/],
    ['AI matte failed: Job 7f3a — Download failed: HTTP 403 — URL: https://files.example/7f3a.mp4', /^It is made and paid for/],
    ['AI matte failed: cancelled', /^Generation cancelled\./],
    ['getaddrinfo ENOTFOUND api.example.com', /^Network problem/],
    ['File write error: The disk is full. — pause the network drive', /^The result could not be written to disk/],
    ['File write error: Job 7f3a — The disk is full. — URL: https://files.example/7f3a.jpg', /^It is made and paid for/],
    ['Job 40312 has no result', /^Job 40312 has no result$/],
    ['“Safety Inspector” waits in the Characters Library.', /^“Safety Inspector” waits/],
    ['No project open', /^No project open\.$/],
    ['', /^Unknown error$/],
  ];
  for (const [said, told] of cases) assert.match(friendlyGenError(said), told, said);
});

test('what can still be had at a service must not be missed', () => {
  for (const reason of [
    'AI merge failed: Job 7f3a — Download failed: HTTP 403',
    'File write error: Job 7f3a — The disk is full.',
    'S02: Job 7f3a — Download failed: HTTP 403',
    'kie.ai poll timeout — 240s. The job is still running at kie.ai and will be billed. Keep this id to fetch it later: 7f3a',
  ]) assert.ok(isTaken(reason), reason);
  assert.ok(!isTaken('Job 40312 has no result'));
});

test('what a provider quotes of the prompt is no reason', () => {
  const prompt = 'Night. A busy street in a restricted area, seen from above.';
  const quoting = 'Could not read "A busy street in a restricted area, seen fr…": image too small';
  assert.equal(friendlyGenError(quoting, prompt), quoting);
  assert.match(friendlyGenError(`Flagged: ${quoting}`, prompt), /content filter/);
  assert.match(friendlyGenError('The service is busy', prompt), /^Provider busy/);
});

test('a failure is told with the name of the work, once', () => {
  for (const reason of ['Clip not found.', 'AI matte failed: Clip not found.']) assert.equal(failureOf('AI matte', reason), 'AI matte failed: Clip not found.');
});

test('a long reason stays one short line', () => {
  assert.equal(friendlyGenError(`a\n${'b'.repeat(300)}`), `a ${'b'.repeat(238)}…`);
  // What is paid for is found by its whole address.
  const address = `https://files.example/clip.mp4?signature=${'b'.repeat(300)}`;
  assert.equal(friendlyGenError(`Download failed: ${address} — ${'b'.repeat(300)}`), `Download failed: ${address}…`);
});
