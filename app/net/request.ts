import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { text } from 'node:stream/consumers';
import type { Dict } from '../core/values.ts';

/** How the studio reaches outside services. Which service, and what its answers mean, is its callers' business. */

type Sending = {
  url: string;
  method?: 'GET' | 'POST';
  headers?: Readonly<Record<string, string>>;
  /** How long the connection may stay silent, before or within the answer. */
  timeoutMs?: number;
  /** The message with which a silence ends. */
  timeoutText?: string;
  signal?: AbortSignal;
};

/** Sends one request and answers as soon as the service does, whatever its status. Redirects are not followed. */
export const openRequest = (
  { url, method = 'GET', headers = {}, timeoutMs = 60_000, timeoutText = 'Request timeout', signal }: Sending,
  body?: string | Uint8Array,
): Promise<IncomingMessage> =>
  new Promise((resolve, reject) => {
    const { request } = new URL(url).protocol === 'https:' ? https : http;
    let response: IncomingMessage | undefined;
    // A connection kept from earlier may just be closing, and a paid job must not be sent twice to find out.
    const sent = request(url, { method, headers, timeout: timeoutMs, agent: false, signal });
    sent.on('response', (opened) => resolve((response = opened)));
    sent.on('timeout', () => (response ?? sent).destroy(new Error(timeoutText)));
    sent.on('error', reject);
    sent.end(body);
  });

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

export type JsonAnswer = { statusCode: number; body: unknown };

/** The whole of an answer, without the keys it may repeat. */
export const readAnswer = async (response: IncomingMessage, headers?: Sending['headers']): Promise<JsonAnswer> => ({
  statusCode: response.statusCode ?? 0,
  body: parsed(withoutKeys(await text(response), headers)),
});

/**
 * Sends a record, or nothing, and answers what the service says, whatever the status. It fails only when no answer
 * arrives, with an error that begins "Request error: ".
 */
export async function httpRequest(sending: Sending, body?: Dict): Promise<JsonAnswer> {
  const type = body && { 'Content-Type': 'application/json' };
  try {
    const response = await openRequest({ ...sending, headers: { ...type, ...sending.headers } }, body && JSON.stringify(body));
    return await readAnswer(response, sending.headers);
  } catch (error) {
    const { code, errors } = error as NetError;
    const failure = new Error(`Request error: ${netErrText(error)} — host: ${new URL(sending.url).hostname}`, { cause: error });
    throw Object.assign(failure, { code: code ?? errors?.[0]?.code });
  }
}

/** The beginning of an answer, as messages quote it. */
export const quoted = (body: unknown, limit: number): string => JSON.stringify(body).slice(0, limit);
