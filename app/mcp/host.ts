import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { WebStandardStreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js';
import { messageOf } from '../core/answers.ts';
import { buildServer } from './server.ts';
import type { Session } from './session.ts';

/** Serves outside agents over HTTP: on this computer alone, and only to whoever has the token. */

export type Host = { port: number; url: string; close(): Promise<void> };

type Hosting = {
  session: Session;
  port: number;
  token: string;
  log(text: string): void;
  /** How many ports are tried, the first one included. */
  maxPortTries?: number;
  /** Clients hang up when nothing comes for long, and whoever asks again pays twice. */
  aliveEveryMs?: number;
};

const ADDRESS = '127.0.0.1';
const KEEP_ALIVE_MS = 65_000;
const ALIVE_EVERY_MS = 10_000;
const JSON_HEAD = Object.freeze({ 'content-type': 'application/json' });
const LARGEST_BODY = 16 * 1024 * 1024;

type Refused = { status: number; error: string };

/** Browsers name the host that a page asked for, whatever address that leads to. */
const OWN_NAMES = new Set([ADDRESS, 'localhost', '[::1]']);

function refusalOf({ url = '', headers }: IncomingMessage, token: string): Refused | undefined {
  if (url !== '/mcp' && !url.startsWith('/mcp?')) return { status: 404, error: 'not found — the MCP endpoint is /mcp' };
  if (!OWN_NAMES.has((headers.host ?? '').replace(/:\d*$/, ''))) return { status: 403, error: 'forbidden host' };
  if (headers.authorization === `Bearer ${token}`) return undefined;
  return { status: 401, error: 'unauthorized — send Authorization: Bearer <token> (Settings → AI Agents)' };
}

/** What comes beyond the largest body is read and dropped: a client that still sends would not hear why it is refused. */
async function bodyOf(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of request as AsyncIterable<Buffer>) {
    if (size <= LARGEST_BODY) parts.push(part);
    size += part.length;
  }
  return Buffer.concat(parts);
}

async function asked(request: IncomingMessage): Promise<Request> {
  const { method = 'GET', headers, url = '' } = request;
  const fields = Object.entries(headers).map(([name, value]): [string, string] => [name, String(value)]);
  const body = method === 'GET' || method === 'HEAD' ? undefined : new Uint8Array(await bodyOf(request));
  return new Request(`http://${ADDRESS}${url}`, { method, headers: fields, body });
}

async function reply(response: ServerResponse, answer: Promise<Response>, aliveEveryMs: number): Promise<void> {
  const alive = setInterval(() => {
    if (!response.headersSent) response.writeHead(200, JSON_HEAD);
    // Blanks before a record belong to it.
    response.write(' ');
  }, aliveEveryMs);
  response.once('close', () => clearInterval(alive));
  const { status, headers, body } = await answer;
  clearInterval(alive);
  if (!response.headersSent) response.writeHead(status, Object.fromEntries(headers));
  // A stream may have nothing to say for long, and its client waits for this.
  response.flushHeaders();
  if (body) await pipeline(body, response);
  else response.end();
}

export async function startHttpHost({
  session, port: first, token, log, maxPortTries = 10, aliveEveryMs = ALIVE_EVERY_MS,
}: Hosting): Promise<Host> {
  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const refused = refusalOf(request, token);
    if (refused) {
      request.resume();
      response.writeHead(refused.status, JSON_HEAD).end(JSON.stringify({ error: refused.error }));
      return;
    }
    const server = buildServer(session);
    const transport = new WebStandardStreamableHTTPServerTransport({ enableJsonResponse: true, maxRequestBodySize: LARGEST_BODY });
    response.once('close', () => void server.close());
    await server.connect(transport);
    await reply(response, transport.handleRequest(await asked(request)), aliveEveryMs);
  }

  const listener = createServer({ keepAliveTimeout: KEEP_ALIVE_MS }, (request, response) => {
    serve(request, response).catch((error: unknown) => {
      if (response.destroyed) return;
      log(`request failed: ${messageOf(error)}`);
      if (response.headersSent) return response.destroy();
      const failure = { jsonrpc: '2.0', error: { code: -32603, message: messageOf(error) }, id: null };
      response.writeHead(500, JSON_HEAD).end(JSON.stringify(failure));
    });
  });

  let failure: unknown;
  for (let next = first; next < first + maxPortTries && !listener.listening; next++) {
    try {
      listener.listen(next, ADDRESS);
      await once(listener, 'listening');
    } catch (error) {
      failure = error;
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') break;
    }
  }
  if (!listener.listening) {
    throw new Error(`MCP host could not bind ${ADDRESS}:${first}${failure ? ` — ${messageOf(failure)}` : ''}`, { cause: failure });
  }
  const { port } = listener.address() as AddressInfo;
  const url = `http://${ADDRESS}:${port}/mcp`;
  log(`listening at ${url}`);
  return {
    port,
    url,
    async close() {
      const closed = once(listener, 'close');
      listener.close();
      // Whoever is served here hangs up with it, and an agent's work ends like that of one who has.
      listener.closeAllConnections();
      await closed;
    },
  };
}
