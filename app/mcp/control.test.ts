/*
 * Runs the control of the agents' server against a test studio and real local ports. Each test
 * gets a studio and a control of its own, switches the server through the same handlers that the
 * studio offers, and compares the status they return with what a client meets at the address.
 */
import assert from 'node:assert/strict';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { createServer, request, type IncomingMessage } from 'node:http';
import { test, type TestContext } from 'node:test';
import { testStudio } from '../../test/support/studio.ts';
import { createMcpControl } from './control.ts';

/** A port that nobody has, far from the one of a studio on this machine and from those that systems give to whoever asks for any. */
async function freePort(): Promise<number> {
  for (;;) {
    const port = randomInt(20_000, 30_000);
    const server = createServer().listen(port, '127.0.0.1');
    // `once` rejects when the server emits an error, so a taken port gives false and another is
    // drawn.
    const isFree = await once(server, 'listening').then(() => true, () => false);
    await new Promise((resolve) => server.close(resolve));
    if (isFree) return port;
  }
}

async function controlled(t: TestContext) {
  const studio = await testStudio(t);
  const port = await freePort();
  studio.database.setSetting('mcpPort', port);
  const control = createMcpControl(studio);
  t.after(() => control.stop());
  return { studio, port, control, ...control.handlers };
}

test('the server runs while it is switched on, and a new token shuts out whoever has the old one', async (t) => {
  const { port, control, mcpStatus, mcpSetEnabled, mcpRotateToken, mcpConfig } = await controlled(t);
  const { token, ...first } = await mcpStatus();
  // Asking for the status starts nothing, but it makes the token if there is none: 24 random bytes
  // are 32 characters in base64url.
  assert.deepEqual(first, { enabled: true, running: false, url: '', port, error: '' });
  assert.match(token, /^[\w-]{32}$/);
  assert.deepEqual(await mcpConfig('cursor'), { ok: false, error: 'The MCP server is not running — switch it on first.' });

  // Both ask for a start at once. They take turns, and the second finds the server running and
  // leaves it.
  const [running] = await Promise.all([mcpSetEnabled(true), control.start()]);
  assert.deepEqual(running, { enabled: true, running: true, url: `http://127.0.0.1:${port}/mcp`, port, token, error: '' });
  const tried = await control.selfcheck();
  assert.ok(tried.ok && tried.names.includes('zemro_status'));

  // On a connection of its own: one from before may not have heard yet that its server is gone.
  const ask = async (bearer: string): Promise<number | undefined> => {
    const asking = request(running.url, { method: 'POST', agent: false, headers: { authorization: `Bearer ${bearer}` } }).end();
    const [answer] = (await once(asking, 'response')) as [IncomingMessage];
    answer.resume();
    return answer.statusCode;
  };
  const rotated = await mcpRotateToken();
  // Both go to the address from before the change, so the port must have stayed. 401 turns the old
  // token away; 406 means that the new one was let in and only the bare request was refused.
  assert.deepEqual([await ask(token), await ask(rotated.token)], [401, 406]);
  assert.match((await mcpConfig('Cursor')) as string, new RegExp(rotated.token));

  assert.deepEqual(await mcpSetEnabled(false), { enabled: false, running: false, url: '', port, token: rotated.token, error: '' });
  await assert.rejects(ask(token));
  // The check tries to start the server first, but not while it is switched off, and no failure is
  // noted then.
  assert.deepEqual(await control.selfcheck(), { ok: false, step: 'start', error: 'host not running (disabled in Settings?)' });
});

test('a port that is taken leads to the next one, and one that cannot be had to a reason', async (t) => {
  const { studio, port, mcpSetEnabled } = await controlled(t);
  const other = createServer().listen(port, '127.0.0.1');
  t.after(() => other.close());
  await once(other, 'listening');
  const { url } = await mcpSetEnabled(true);
  assert.ok(url && !url.includes(`:${port}/`));

  // A running server would be kept, and the new port never read. 70000 lies above 65535, the
  // highest port there is.
  await mcpSetEnabled(false);
  studio.database.setSetting('mcpPort', 70_000);
  const { running, error } = await mcpSetEnabled(true);
  assert.ok(!running);
  assert.match(error, /^MCP host could not bind 127\.0\.0\.1:70000 — /);
});
