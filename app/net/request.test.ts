import assert from 'node:assert/strict';
import { createServer } from 'node:net';
import type { AddressInfo } from 'node:net';
import { test } from 'node:test';
import { standIn, type Told } from '../../test/support/standIn.ts';
import { httpRequest, netErrText, requestBytes } from './request.ts';

test('every answer is handed on as it is, except for the key it repeats', async (t) => {
  const cases: [told: Told, statusCode: number, body: unknown][] = [
    [{ body: { id: 7 } }, 200, { id: 7 }],
    [{ status: 404, body: '' }, 404, {}],
    [{ status: 502, body: '<h1>Bad gateway</h1>' }, 502, { raw: '<h1>Bad gateway</h1>' }],
    [{ status: 302, headers: { Location: '/elsewhere' }, body: '' }, 302, {}],
    [{ status: 401, body: { error: 'sk-secret-1 is unknown' } }, 401, { error: '••• is unknown' }],
  ];
  // The request is already noted when its answer is chosen, so the count less one is the index of
  // its case.
  const { address, asked } = await standIn(t, () => cases[asked.length - 1]![0]);
  for (const [, statusCode, body] of cases) {
    // The key is what follows the last space of the header, and is long enough to be blotted out
    // of the 401 answer.
    const answer = await httpRequest({ url: address, headers: { Authorization: 'Bearer sk-secret-1' } });
    assert.deepEqual({ ...answer, headers: undefined }, { statusCode, body, headers: undefined });
  }
  // A redirect that was followed would have asked once more.
  assert.equal(asked.length, cases.length);
});

test('a request without an answer fails, and says where', async (t) => {
  const { address: silent } = await standIn(t, () => undefined);
  const fails = (url: string, text: RegExp, timeoutMs?: number) => assert.rejects(httpRequest({ url, timeoutMs }), { message: text });
  // No timeoutText is given, so the silence is wrapped like other network failures; a caller's own
  // text would come through bare.
  await fails(silent, /^Request error: Request timeout — host: 127\.0\.0\.1$/, 50);

  /** Begins an answer and says no more, or hangs up. */
  const half = createServer((socket) => {
    socket.once('data', (request) => {
      // Nine bytes are promised and four sent, so the client has its response but waits for the
      // rest.
      socket.write('HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\n{"a"');
      if (String(request).startsWith('GET /cut')) socket.end();
    });
    // The client tears down the stalled connection, and an error event without a listener would
    // end the test run.
    socket.on('error', () => undefined);
  });
  await new Promise<void>((resolve) => half.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(half.address() as AddressInfo).port}`;
  await fails(`${address}/stalled`, /^Request error: Request timeout — host: /, 50);
  await fails(`${address}/cut`, /^Request error: aborted — host: /);
  // Once the server is closed nobody listens on its port, which gives the refused connection
  // below.
  await new Promise((resolve) => half.close(resolve));

  await assert.rejects(httpRequest({ url: address }), { code: 'ECONNREFUSED', message: /^Request error: .*ECONNREFUSED.* — host: 127/ });
});

test('an error that only gathers others is told by their codes', () => {
  const inner = [{ code: 'ETIMEDOUT' }, { message: 'no route' }];
  // The gathering error has an empty message, so its own code comes first, then each inner code,
  // or the message where there is no code.
  assert.equal(netErrText(Object.assign(new AggregateError(inner), { code: 'ECONNREFUSED' })), 'ECONNREFUSED, ETIMEDOUT, no route');
  assert.equal(netErrText(new AggregateError([])), 'AggregateError');
  assert.equal(netErrText(undefined), 'unknown network error');
});

test('a form brings its file whole, and no name breaks out of its place', async (t) => {
  const { address, asked } = await standIn(t, () => ({ body: {} }));
  const form = new FormData();
  // Written as it stands, the quote would end the file name and the line break would begin a
  // header of its own.
  form.set('file', new Blob(['bytes'], { type: 'audio/mpeg' }), 'a"\r\nX-Evil: 1.mp3');
  await httpRequest({ method: 'POST', url: address }, form);
  const { headers, body } = asked[0]!;
  assert.match(headers['content-type']!, /^multipart\/form-data; boundary=/);
  // Reading the form back with the boundary from its header shows that the two belong together.
  const received = await new Response(body, { headers: { 'content-type': headers['content-type']! } }).formData();
  assert.equal(await (received.get('file') as File).text(), 'bytes');
  assert.doesNotMatch(body, /^X-Evil/m);
});

test('a result that is the answer itself arrives as bytes, a refusal as a record', async (t) => {
  // Only a 200 is kept as bytes; the 401 is parsed, so its reason stays readable.
  const { address } = await standIn(t, ({ request }) => (request === 'GET /speech' ? { body: 'sound' } : { status: 401, body: { detail: 'no' } }));
  assert.equal(String((await requestBytes({ url: `${address}/speech` })).bytes), 'sound');
  const { bytes, body } = await requestBytes({ url: address });
  assert.deepEqual([bytes, body], [undefined, { detail: 'no' }]);
});
