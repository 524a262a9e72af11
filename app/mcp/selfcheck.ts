/*
 * Asks a running server over HTTP to initialize and then to list its tools, and reports the first
 * step that fails or the names it got. Failures come back as values, so the caller needs no catch.
 */
import { messageOf } from '../core/answers.ts';
import { isDict, startOf, valueAt, listOrEmpty } from '../core/values.ts';

export type SelfCheck =
  | { ok: true; server: unknown; tools: number; names: unknown[] }
  | { ok: false; step: 'initialize' | 'tools/list'; status: number; body: string }
  | { ok: false; step: 'start' | 'selfcheck'; error: string };

const STARTED = Object.freeze({
  protocolVersion: '2025-06-18',
  capabilities: {},
  clientInfo: { name: 'zemro-selfcheck', version: '1' },
});

type Asked = { status: number; text: string; result: unknown };

/** Speaks to the running server as a client does. */
export async function selfcheck(url: string, token: string): Promise<SelfCheck> {
  async function ask(id: number, method: string, params: object): Promise<Asked> {
    // A refused connection rejects here and ends up in the catch below as step 'selfcheck'; an
    // HTTP error status doesn't reject, and is judged by the caller of ask().
    const answer = await fetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json, text/event-stream', authorization: `Bearer ${token}` },
      body: JSON.stringify({ jsonrpc: '2.0', id, method, params }),
    });
    const text = await answer.text();
    return { status: answer.status, text, result: valueAt(parsed(text), 'result') };
  }
  // The start of the raw text is passed on, since an answer that isn't JSON has no result to show.
  const failed = (step: 'initialize' | 'tools/list', { status, text }: Asked): SelfCheck => ({ ok: false, step, status, body: startOf(text, 300) });

  try {
    const started = await ask(1, 'initialize', STARTED);
    if (started.status !== 200 || !isDict(started.result)) return failed('initialize', started);
    // No session id is carried over from the first answer: the host builds a new server for each
    // request it accepts.
    const listed = await ask(2, 'tools/list', {});
    const tools = listOrEmpty(valueAt(listed.result, 'tools'));
    // A server that lists no tools counts as failed, even with status 200.
    if (listed.status !== 200 || !tools.length) return failed('tools/list', listed);
    return { ok: true, server: started.result.serverInfo, tools: tools.length, names: tools.map((tool) => valueAt(tool, 'name')) };
  } catch (error) {
    return { ok: false, step: 'selfcheck', error: messageOf(error) };
  }
}

function parsed(text: string): unknown {
  try {
    // Blanks that the host sends ahead of a slow answer do no harm, as JSON allows them there.
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
