/*
 * Runs the event stream against a local server, on a clock moved by hand, to pin down when silence
 * ends it.
 */
import assert from 'node:assert/strict';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { test } from 'node:test';
import { stillClock } from '../../test/support/clock.ts';
import { when } from '../../test/support/gate.ts';
import { eventStream } from './eventStream.ts';

test('a model may think for as long as it gives signs of life, and not a moment longer', async (t) => {
  let answer: ServerResponse | undefined;
  const server = createServer((_, response) => void (answer = response).writeHead(200).flushHeaders());
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  t.after(() => server.close().closeAllConnections());
  const clock = stillClock(t);
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const events = eventStream({ url, headers: {}, body: {} }, { silenceMs: 100, stalled: 'It stalled.' });
  // The generator sends its request only at this first call; without it the server would never get
  // a response to hand over.
  let next = events.next();
  await when(() => answer);
  for (const type of ['ping', 'ping', 'ping']) {
    answer!.write(`data: {"type":"${type}"}\n\n`);
    assert.deepEqual((await next).value, { type });
    // Three waits of 99 ms add up to 297, yet none reaches the limit of 100, as each ping restarts
    // the count.
    clock.moveOn(99);
    next = events.next();
  }
  clock.moveOn(1);
  await assert.rejects(next, { idleTimeout: true, message: 'It stalled.' });
});
