import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, normalize, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { WebSocket } from 'ws';
import { HOST, ORIGIN } from '../../core/address.ts';
import type { AssetAnswer, AssetRequest } from '../window.ts';

const COOKIE = 'zemro';

/** A whole film with its histories is a few megabytes; a recording a few dozen. */
const LARGEST_MESSAGE = 512 * 1024 * 1024;

const TYPES: Readonly<Record<string, string>> = Object.freeze({
  html: 'text/html; charset=utf-8',
  css: 'text/css; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  map: 'application/json',
  json: 'application/json',
  svg: 'image/svg+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  woff2: 'font/woff2',
});

/** Outside hosts the pages may reach themselves: the language model, the picture service, the source host. */
const OUTSIDE_HOSTS = [
  'api.anthropic.com',
  'atlascloud.ai',
  'api.atlascloud.ai',
  'static.atlascloud.ai',
  'github.com',
  'api.github.com',
  'codeload.github.com',
  'objects.githubusercontent.com',
];

function contentPolicy(page: string): string {
  // A browser reads every line end as a line feed, and takes the digest of what it has read.
  const inline = [...page.replace(/\r\n?/g, '\n').matchAll(/<script type="importmap">([\s\S]*?)<\/script>/g)].map(
    ([, text]) => `'sha256-${createHash('sha256').update(text!).digest('base64')}'`,
  );
  const outside = OUTSIDE_HOSTS.join(' ');
  return [
    "default-src 'self'",
    `script-src ${["'self'", ...inline].join(' ')}`,
    "style-src 'self'",
    // Places and colours of cards are single style attributes; a style sheet can't come in this way.
    "style-src-attr 'unsafe-inline'",
    `img-src 'self' data: blob: ${outside}`,
    `media-src 'self' data: blob: ${outside}`,
    `connect-src 'self' ws://${HOST} data: blob: ${outside}`,
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ');
}

export type PageServer = {
  port: number;
  secret: string;
  cookie: string;
  /** Who answers the pages; named before the first one is shown. */
  serve(request: AssetRequest): Promise<AssetAnswer>;
  /** The colour design that pages come in: changed by the page itself, it would be seen to change. */
  theme(): string;
  connected(socket: WebSocket): void;
  close(): void;
};

/**
 * Serves pages and media to the studio's own window, and to nobody else. A page's files are
 * looked for in the roots, in their order.
 */
export async function startPageServer(roots: readonly string[]): Promise<PageServer> {
  const secret = randomBytes(32).toString('base64url');
  const expected = Buffer.from(secret);

  const isWindow = (request: IncomingMessage): boolean => {
    const sent = /(?:^|;\s*)zemro=([\w-]+)/.exec(request.headers.cookie ?? '')?.[1] ?? '';
    const given = Buffer.from(sent);
    return request.headers.host === HOST && given.length === expected.length && timingSafeEqual(given, expected);
  };

  const server = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      // The page let go of the picture or clip; anything else deserves a line.
      if ((error as NodeJS.ErrnoException).code !== 'ERR_STREAM_PREMATURE_CLOSE') console.error('[pages]', error);
      response.destroy();
    });
  });

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!isWindow(request)) return void response.writeHead(403).end('Forbidden');
    const address = request.url ?? '/';
    if (/^\/(asset|app)\//.test(address)) {
      const { status, headers, body } = await pageServer.serve({ path: address, range: request.headers.range });
      response.writeHead(status, headers);
      if (typeof body === 'object') await pipeline(body, response);
      else response.end(body);
      return;
    }
    await answerPageFile(decodeURIComponent(new URL(address, ORIGIN).pathname), response);
  }

  async function answerPageFile(path: string, response: ServerResponse): Promise<void> {
    const type = TYPES[path.split('.').at(-1) ?? ''];
    for (const root of type && !path.includes('\0') ? roots : []) {
      const file = normalize(join(root, path));
      const content = file.startsWith(root + sep) ? await readFile(file).catch(() => null) : null;
      if (!content) continue;
      const headers = { 'Content-Type': type, 'Cache-Control': 'no-cache', 'X-Content-Type-Options': 'nosniff' };
      if (!path.endsWith('.html')) return void response.writeHead(200, headers).end(content);
      const page = content.toString().replace('data-theme="dark"', `data-theme="${pageServer.theme()}"`);
      return void response.writeHead(200, { ...headers, 'Content-Security-Policy': contentPolicy(page) }).end(page);
    }
    response.writeHead(404).end('Not found');
  }

  // Loaded while the browser comes up; the first page needs it.
  const sockets = import('ws').then(({ WebSocketServer }) => new WebSocketServer({ noServer: true, maxPayload: LARGEST_MESSAGE }));
  server.on('upgrade', (request, socket, head) => {
    if (!isWindow(request) || request.headers.origin !== ORIGIN || request.url !== '/bridge') return void socket.destroy();
    void sockets.then((lines) => lines.handleUpgrade(request, socket, head, (line) => pageServer.connected(line)));
  });

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, '127.0.0.1', resolve);
  });
  const pageServer: PageServer = {
    port: (server.address() as AddressInfo).port,
    secret,
    cookie: COOKIE,
    serve: () => Promise.reject(new Error('Nobody serves media yet')),
    theme: () => 'dark',
    connected: (socket) => socket.close(),
    close() {
      void sockets.then(({ clients }) => clients.forEach((socket) => socket.terminate()));
      server.close();
      server.closeAllConnections();
    },
  };
  return pageServer;
}
