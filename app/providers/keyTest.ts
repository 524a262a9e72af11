import { messageOf, refuse } from '../core/answers.ts';
import { textOrEmpty } from '../core/values.ts';
import { isUnanswered, quoted, type JsonAnswer } from '../net/request.ts';
import type { Web } from '../net/web.ts';
import type { KeyTest } from './types.ts';

export type TestKey = (web: Web, apiKey: string) => Promise<KeyTest>;

/** Makes a test that never fails: whatever goes wrong is its answer. */
export const keyTest = (ask: TestKey): TestKey => async (web, apiKey) => {
  if (!apiKey) return refuse('No key');
  try {
    return await ask(web, apiKey);
  } catch (error) {
    return { ...refuse(messageOf(error)), ...(isUnanswered(error) && { isUnreached: true }) };
  }
};

export const isKeyRefused = (statusCode: number): boolean => statusCode === 401 || statusCode === 403;

export const invalidKey = (name: string, statusCode: number): KeyTest => refuse(`Invalid ${name} key (HTTP ${statusCode})`);

/** What the answer to a smallest possible job tells about the key it was sent with. */
export function judgeJob(name: string, { statusCode, body }: JsonAnswer, jobId: unknown): KeyTest {
  if (isKeyRefused(statusCode)) return invalidKey(name, statusCode);
  const requestId = textOrEmpty(jobId);
  if ((statusCode === 200 || statusCode === 201) && requestId) return { ok: true, requestId };
  return refuse(`HTTP ${statusCode} — ${quoted(body, 200)}`);
}
