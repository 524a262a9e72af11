import { isDict, valueAt, type Dict } from '../core/values.ts';
import { serviceError } from '../net/serviceError.ts';
import { openRequest, readAnswer } from '../net/request.ts';
import { failure } from './failures.ts';

type Question = { url: string; headers: Readonly<Record<string, string>>; body: Dict };
type Listening = { signal?: AbortSignal; silenceMs: number; stalled: string };

/**
 * Asks a language model and hands on its answer as it comes. A model may think for minutes before its first word, so
 * only a silent connection counts as dead: every byte is a sign of life.
 */
export async function* eventStream({ url, headers, body }: Question, { signal, silenceMs, stalled }: Listening): AsyncGenerator<Dict> {
  const silence = new AbortController();
  const watchdog = setTimeout(() => silence.abort(), silenceMs);
  const ends = AbortSignal.any([silence.signal, ...(signal ? [signal] : [])]);
  try {
    const type = { 'Content-Type': 'application/json' };
    const sending = { method: 'POST' as const, url, headers: { ...type, ...headers }, timeoutMs: 0, signal: ends };
    const response = await openRequest(sending, JSON.stringify({ ...body, stream: true }));
    watchdog.refresh();
    if (response.statusCode !== 200) {
      const retryAfter = response.headers['retry-after'];
      throw Object.assign(serviceError(await readAnswer(response, headers)), { retryAfter });
    }
    let rest = '';
    for await (const piece of response.setEncoding('utf8') as AsyncIterable<string>) {
      watchdog.refresh();
      const lines = (rest + piece).split('\n');
      rest = lines.pop()!;
      for (const line of lines) {
        const data = line.startsWith('data:') && line.slice(5).trim();
        if (data && data !== '[DONE]') yield event(JSON.parse(data));
      }
    }
  } catch (error) {
    if (silence.signal.aborted) throw failure(stalled, { idleTimeout: true });
    throw valueAt(error, 'code') === 'ECONNRESET' ? brokenOff() : error;
  } finally {
    clearTimeout(watchdog);
  }
}

/** A fault that comes up in the middle of an answer has no status left to tell it by. */
function event(data: unknown): Dict {
  if (!isDict(data)) return {};
  if (isDict(data.error)) throw Object.assign(serviceError({ statusCode: 200, body: data }), { status: undefined });
  return data;
}

/** An answer that ends before its end was lost on the way, like a connection that breaks. */
export const brokenOff = (): Error => Object.assign(new Error('The connection broke off in the middle of the answer.'), { code: 'ECONNRESET' });
