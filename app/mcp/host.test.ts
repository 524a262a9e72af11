/*
 * Runs the HTTP host against a session whose calls end only when a test answers them, so each test
 * decides what is still running while it looks at the wire. A host is started on a free port for
 * every test, and closed after it. Well-behaved traffic goes through the kit's own client; raw
 * requests are sent where a header, a path, the leading blanks or a broken connection matters.
 * Tests wait for the session to have heard something, not for time to pass.
 */
import assert from 'node:assert/strict';
import { request } from 'node:http';
import { test, type TestContext } from 'node:test';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { gate } from '../../test/support/gate.ts';
import { startHttpHost } from './host.ts';
import type { Session } from './session.ts';

const TOKEN = 'a-secret';

/** A session whose calls end when the test says so. */
function scripted() {
  const calls: { id: unknown; gone: AbortSignal; answer(text: string): void }[] = [];
  const cancelled: unknown[] = [];
  // Only the latest waiter is kept here, so a test may have one until() pending at a time.
  let wake = (): void => undefined;
  const session: Session = {
    // The promise stays open until the test calls answer(), which keeps the call under way for as
    // long as the test needs.
    run: (_tool, _args, { id, gone }) =>
      new Promise((resolve) => {
        calls.push({ id, gone, answer: (text) => resolve({ content: [{ type: 'text', text }] }) });
        wake();
      }),
    cancel: (id) => void (cancelled.push(id), wake()),
    leave: async () => undefined,
  };
  const until = async (isSo: () => boolean): Promise<void> => {
    // The condition is looked at again after every wake, since a call and a cancellation wake the
    // same waiter.
    while (!isSo()) await new Promise<void>((resolve) => (wake = resolve));
  };
  return { session, calls, cancelled, until };
}

async function served(t: TestContext, aliveEveryMs = 10_000) {
  const script = scripted();
  // Port 0 lets the system choose a free port, so the real one has to be read from the host that
  // comes back.
  const host = await startHttpHost({ session: script.session, port: 0, token: TOKEN, log: () => undefined, aliveEveryMs });
  t.after(() => host.close());
  const client = async (): Promise<Client> => {
    const connected = new Client({ name: 'test', version: '1' });
    const headers = { Authorization: `Bearer ${TOKEN}` };
    await connected.connect(new StreamableHTTPClientTransport(new URL(host.url), { requestInit: { headers } }));
    t.after(() => connected.close());
    return connected;
  };
  return { ...script, host, client };
}

type Sent = { path?: string; host?: string; authorization?: string; body?: string | Buffer; onBegin?(): void };

const JSON_BOTH = { 'content-type': 'application/json', accept: 'application/json, text/event-stream' };

/**
 * The defaults make a request that passes every check of path, host and token, so a case names
 * only what it spoils.
 */
const send = (port: number, { path = '/mcp', host = `127.0.0.1:${port}`, authorization = `Bearer ${TOKEN}`, body = '{}', onBegin }: Sent) =>
  new Promise<{ status?: number; text: string }>((resolve, reject) => {
    const headers = { ...JSON_BOTH, host, authorization };
    const asking = request({ port, host: '127.0.0.1', path, method: 'POST', headers }, (answer) => {
      let text = '';
      // Runs when the status and headers are in, which may be long before the body ends.
      onBegin?.();
      answer.setEncoding('utf8').on('data', (part: string) => (text += part)).on('end', () => resolve({ status: answer.statusCode, text }));
    });
    asking.on('error', reject).end(body);
  });

test('only who knows the path, the host and the token is heard', async (t) => {
  const { host: { port } } = await served(t);
  const cases: [Sent, number][] = [
    [{ path: '/', authorization: '' }, 404],
    [{ path: '/mcp/' }, 404],
    [{ host: 'films.example' }, 403],
    [{ host: 'LOCALHOST' }, 403],
    [{ authorization: `bearer ${TOKEN}` }, 401],
    [{ authorization: `Bearer  ${TOKEN}` }, 401],
    [{ host: `localhost:${port}`, path: '/mcp?x', body: 'no record' }, 400],
    [{ host: '[::1]', body: Buffer.alloc(100_000_000, ' ') }, 413],
  ];
  // The path is checked before the host, and the host before the token: '/' without a token gives
  // 404, not 401. The 100,000,000 blanks exceed the limit of 16 * 1024 * 1024 = 16,777,216 bytes,
  // and the 413 can be heard because the host reads the rest and drops it.
  for (const [sent, status] of cases) {
    const answer = await send(port, sent);
    // The body is blanked so that a failure doesn't print a hundred million bytes.
    assert.equal(answer.status, status, JSON.stringify({ ...sent, body: '' }));
    assert.ok(!answer.text.includes(TOKEN));
  }
});

test('a long call is kept alive, heard when it is called off, and answered all the same', async (t) => {
  const { calls, cancelled, until, host, client } = await served(t, 20);
  const agent = await client();
  const giveUp = new AbortController();
  const answer = agent.callTool({ name: 'zemro_status' }, undefined, { signal: giveUp.signal });
  // Giving up rejects this promise, and a rejection that nobody handles would fail the test.
  answer.catch(() => undefined);
  await until(() => calls.length === 1);
  giveUp.abort('enough');
  await until(() => cancelled.length === 1);
  assert.deepEqual(cancelled, [calls[0]!.id]);
  // The cancellation arrives as a request of its own, with its own server, so it reaches the
  // session as an id and must leave the signal of the running call alone.
  assert.ok(!calls[0]!.gone.aborted);

  const body = JSON.stringify({ jsonrpc: '2.0', id: 5, method: 'tools/call', params: { name: 'zemro_status' } });
  const alive = gate();
  const raw = send(host.port, { body, onBegin: alive.open });
  // With a blank due every 20 ms, the head arrives before there is an answer. Answering only now
  // guarantees at least one blank ahead of the record.
  await alive.opened;
  await until(() => calls.length === 2);
  calls[1]!.answer('done');
  const { status, text } = await raw;
  assert.equal(status, 200);
  assert.match(text, /^ +\{.*done/);
});

test('a stream that has nothing to say yet begins at once', async (t) => {
  const { host } = await served(t);
  // fetch resolves once the head is in, so a host that held it back until the first event would
  // run into the timeout.
  const stream = await fetch(host.url, { headers: { authorization: `Bearer ${TOKEN}`, accept: 'text/event-stream' }, signal: AbortSignal.timeout(60_000) });
  assert.deepEqual([stream.status, stream.headers.get('content-type')], [200, 'text/event-stream']);
  await stream.body?.cancel();
});

test('many clients are served side by side, and one that hangs up is noticed', async (t) => {
  const { calls, until, host, client } = await served(t);
  const agents = await Promise.all([client(), client()]);
  const answers = Array.from({ length: 50 }, (_, index) => agents[index % 2]!.callTool({ name: 'zemro_status' }));
  // Nothing is answered until all 50 calls are inside, 25 from each client; a host that took them
  // one by one would never get here.
  await until(() => calls.length === 50);
  for (const { answer } of calls) answer('yes');
  assert.equal((await Promise.all(answers)).length, 50);

  const asking = request({ port: host.port, host: '127.0.0.1', path: '/mcp', method: 'POST', headers: { ...JSON_BOTH, authorization: `Bearer ${TOKEN}` } });
  // Destroying the request below raises an error on it, which is expected and has to be swallowed.
  asking.on('error', () => undefined).end(JSON.stringify({ jsonrpc: '2.0', id: 5, method: 'tools/call', params: { name: 'zemro_status' } }));
  await until(() => calls.length === 51);
  // Listening starts before the connection is cut, or the abort could be missed and the wait never
  // end.
  const gone = new Promise((resolve) => calls[50]!.gone.addEventListener('abort', resolve));
  asking.destroy();
  await gone;
});
