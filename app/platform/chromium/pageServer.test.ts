/*
 * Starts a real page server over a temporary folder and asks it as the window would, then with one
 * thing wrong at a time. Plain requests are judged by status and headers, sockets by whether a
 * greeting arrives.
 */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { get, type IncomingHttpHeaders } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { WebSocket } from 'ws';
import { startPageServer } from './pageServer.ts';

test('only the studio’s own window is served, and only with pages', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'zemro-pages-'));
  mkdirSync(join(folder, 'src'));
  // Lies beside the served root, not in it, so that a path leading upwards has something to find.
  writeFileSync(join(folder, 'secret.js'), 'x');
  // As it lies on Windows; browsers see line feeds alone.
  writeFileSync(join(folder, 'src', 'a.html'), '<script type="importmap">\r\n{}\r\n</script>');
  writeFileSync(join(folder, 'src', 'a.ts'), 'x');
  const server = await startPageServer([join(folder, 'src')]);
  t.after(() => server.close());
  // Greets each accepted socket, which is how `speak` knows that it got through.
  server.connected = (socket) => socket.send('welcome');

  type Answer = { status: number; headers: IncomingHttpHeaders };
  const ask = (path: string, headers: Record<string, string>) =>
    new Promise<Answer>((resolve, reject) => {
      get({ port: server.port, path, headers }, (answer) => {
        // The body isn't needed, but unless it is drained the response never ends.
        answer.resume();
        resolve({ status: answer.statusCode!, headers: answer.headers });
      }).on('error', reject);
    });
  const host = 'zemro.localhost';
  // The other cookie comes first to show that the server finds its own behind it.
  const cookie = `other=1; ${server.cookie}=${server.secret}`;

  const page = await ask('/a.html', { host, cookie });
  assert.equal(page.status, 200);
  const policy = String(page.headers['content-security-policy']);
  assert.match(policy, /default-src 'self'/);
  assert.ok(policy.includes(`script-src 'self' 'sha256-${createHash('sha256').update('\n{}\n').digest('base64')}'`), policy);
  // A wrong cookie or host gives 403. With both right, 404 remains: `..%2Fsecret.js` passes URL
  // parsing as one segment, decodes to `../secret.js` and lands outside the root, and `ts` is no
  // type that is served.
  const refused: [string, Record<string, string>, number][] = [
    ['/a.html', { host }, 403],
    ['/a.html', { host, cookie: `${server.cookie}=guess` }, 403],
    ['/a.html', { host: 'example.com', cookie }, 403],
    ['/..%2Fsecret.js', { host, cookie }, 404],
    ['/a.ts', { host, cookie }, 404],
  ];
  for (const [path, headers, status] of refused) assert.equal((await ask(path, headers)).status, status, path);

  const speak = (origin: string) =>
    new Promise<string>((resolve) => {
      // The address is a number, so the host header must name the studio; between the two calls
      // only the origin differs.
      const socket = new WebSocket(`ws://127.0.0.1:${server.port}/bridge`, { headers: { host, cookie }, origin });
      socket.on('message', () => resolve('heard'));
      socket.on('error', () => resolve('refused'));
    });
  assert.equal(await speak('http://zemro.localhost'), 'heard');
  assert.equal(await speak('http://example.com'), 'refused');
});
