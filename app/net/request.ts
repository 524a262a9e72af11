import http, { type IncomingHttpHeaders, type IncomingMessage } from 'node:http';
import https from 'node:https';
import type { LookupFunction } from 'node:net';
import { CANCELLED, messageOf } from '../core/answers.ts';
import type { Dict } from '../core/values.ts';

/** How the studio reaches outside services. Which service, and what its answers mean, is its callers' business. */

export type Sending = {
  url: string;
  method?: 'GET' | 'POST';
  headers?: Readonly<Record<string, string>>;
  /** How long the connection may stay silent, before or within the answer. */
  timeoutMs?: number;
  /** The message with which a silence ends. */
  timeoutText?: string;
  /** Ends the request. What may already be paid for is sent without one. */
  signal?: AbortSignal;
  /** How the name of the host becomes an address, and of which kind. */
  lookup?: LookupFunction;
  family?: 4;
};

/** A service on the other side of the world is slower to greet than each of its addresses is usually given. */
const FAR_AWAY = { autoSelectFamilyAttemptTimeout: 1000 };

/** Sends one request and answers as soon as the service does, whatever its status. Redirects are not followed. */
export const openRequest = (
  { url, method = 'GET', headers = {}, timeoutMs = 60_000, timeoutText = 'Request timeout', ...connection }: Sending,
  body?: string | Uint8Array,
): Promise<IncomingMessage> =>
  new Promise((resolve, reject) => {
    const { request } = new URL(url).protocol === 'https:' ? https : http;
    let response: IncomingMessage | undefined;
    // A connection kept from earlier may just be closing, and a paid job must not be sent twice to find out.
    const sent = request(url, { method, headers, timeout: timeoutMs, agent: false, ...FAR_AWAY, ...connection });
    sent.on('response', (opened) => resolve((response = opened)));
    sent.on('timeout', () => (response ?? sent).destroy(new Error(timeoutText)));
    sent.on('error', reject);
    // A long text is measured first, which takes longer than to make bytes of it.
    sent.end(typeof body === 'string' ? Buffer.from(body) : body);
  });

/** Gathers an answer in `parts`, which hold what arrived also when the rest never does. */
export async function gather(response: IncomingMessage, limit: number, parts: Buffer[] = []): Promise<Buffer> {
  let size = 0;
  for await (const part of response as AsyncIterable<Buffer>) {
    size += part.length;
    if (size > limit) throw new RangeError(`The answer is larger than ${Math.round(limit / 2 ** 20)} MB`);
    parts.push(part);
  }
  return Buffer.concat(parts);
}

type NetError = { message?: string; code?: string; name?: string; errors?: NetError[] };

/** An error that gathers one failure for each address tried has no message of its own. */
export function netErrText(error: unknown): string {
  const { message, code, errors = [], name } = (error ?? {}) as NetError;
  const codes = [code, ...errors.map((inner) => inner.code ?? inner.message)].filter(Boolean);
  return message || codes.join(', ') || name || 'unknown network error';
}

/** Shorter ones are typing errors, and could be any word of an answer. */
const KEY_LENGTH = 8;

/** A service may repeat the key it was sent, and answers end up in messages and logs. */
function withoutKeys(answer: string, headers: Sending['headers'] = {}): string {
  const keys = Object.entries(headers)
    .filter(([name]) => /authorization|api-key/i.test(name))
    .map(([, value]) => value.split(' ').at(-1)!)
    .filter((key) => key.length >= KEY_LENGTH);
  return keys.reduce((rest, key) => rest.replaceAll(key, '•••'), answer);
}

function parsed(answer: string): unknown {
  if (!answer) return {};
  try {
    return JSON.parse(answer);
  } catch {
    return { raw: answer };
  }
}

export type JsonAnswer = { statusCode: number; headers: IncomingHttpHeaders; body: unknown };

/** Far above any record; pictures may come inside one. */
const ANSWER_LIMIT = 128 * 2 ** 20;

/** A record goes out as JSON; a form with its files, whose names can't leave their place in it. */
async function encoded(body: Dict | FormData): Promise<{ type: string; content: string | Uint8Array }> {
  if (!(body instanceof FormData)) return { type: 'application/json', content: JSON.stringify(body) };
  const form = new Response(body);
  return { type: form.headers.get('content-type')!, content: new Uint8Array(await form.arrayBuffer()) };
}

/** The whole of an answer, without the keys it may repeat. */
export async function readAnswer(response: IncomingMessage, keys?: Sending['headers']): Promise<JsonAnswer> {
  const { statusCode = 0, headers } = response;
  const bytes = await gather(response, ANSWER_LIMIT);
  return { statusCode, headers, body: parsed(withoutKeys(bytes.toString(), keys)) };
}

const UNANSWERED = 'Request error: ';

/** Whether a request has failed since no answer came, or none to its end. */
export const isUnanswered = (error: unknown): boolean => messageOf(error).startsWith(UNANSWERED);

async function exchange<T>(sending: Sending, body: Dict | FormData | undefined, read: (response: IncomingMessage) => Promise<T>): Promise<T> {
  const sent = body && (await encoded(body));
  try {
    const headers = { ...(sent && { 'Content-Type': sent.type }), ...sending.headers };
    return await read(await openRequest({ ...sending, headers }, sent?.content));
  } catch (error) {
    if (sending.signal?.aborted) throw new Error(CANCELLED, { cause: error });
    const { code, errors, message } = error as NetError;
    if (sending.timeoutText && message === sending.timeoutText) throw error;
    const failure = new Error(`${UNANSWERED}${netErrText(error)} — host: ${new URL(sending.url).hostname}`, { cause: error });
    throw Object.assign(failure, { code: code ?? errors?.[0]?.code });
  }
}

/**
 * Sends a record, a form or nothing, and answers what the service says, whatever the status. It fails only when no
 * answer arrives, with an error that begins "Request error: ", or with "cancelled" when its signal fires.
 */
export const httpRequest = (sending: Sending, body?: Dict | FormData): Promise<JsonAnswer> =>
  exchange(sending, body, (response) => readAnswer(response, sending.headers));

/** As `httpRequest`, for services whose good answer is the result itself, a recording for instance. */
export const requestBytes = (sending: Sending, body?: Dict | FormData): Promise<JsonAnswer & { bytes?: Buffer }> =>
  exchange(sending, body, async (response) => {
    const { statusCode, headers } = response;
    if (statusCode !== 200) return readAnswer(response, sending.headers);
    return { statusCode, headers, body: {}, bytes: await gather(response, ANSWER_LIMIT) };
  });

/** The beginning of an answer, as messages quote it. */
export const quoted = (body: unknown, limit: number): string => JSON.stringify(body).slice(0, limit);
