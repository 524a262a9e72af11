/*
 * Runs friendlyOpenaiError over pairs of status and message, covering matches by status alone, by
 * words alone, and the fallback.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { friendlyOpenaiError } from './openai.ts';

test('a failure is told as what the user can do about it', () => {
  // The first row also has status 429, which the quota advice claims, so it fails if the rate
  // limit entry loses its place at the top.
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
  for (const [status, message, told] of cases) {
    assert.match(friendlyOpenaiError(Object.assign(new Error(message), { status })), told);
  }
});
