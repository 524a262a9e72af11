import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import type { TestContext } from 'node:test';

export type Asked = { request: string; headers: IncomingHttpHeaders; body: string };
export type Told = { status?: number; headers?: Record<string, string>; body?: unknown };

/**
 * A local server in the place of an outside service. `asked` keeps its requests ("GET /path"); a body that is no text
 * is answered as JSON, and no answer at all leaves the connection silent.
 */
export async function standIn(
  t: TestContext,
  answer: (asked: Asked) => Told | undefined,
): Promise<{ address: string; asked: Asked[] }> {
  const asked: Asked[] = [];
  const server = createServer((request, response) => {
    void text(request).then((body) => {
      asked.push({ request: `${request.method} ${request.url}`, headers: request.headers, body });
      const told = answer(asked.at(-1)!);
      if (!told) return;
      response.writeHead(told.status ?? 200, told.headers);
      response.end(typeof told.body === 'string' ? told.body : JSON.stringify(told.body));
    });
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  t.after(() => {
    server.closeAllConnections();
    server.close();
  });
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, asked };
}
