/*
 * Sends messages through `partsOf` and back through `decodeMessage`, once as a binary frame and
 * once as text.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { decodeMessage, partsOf } from './wire.ts';

test('bytes survive the way between texts, in their order', async () => {
  const bytes = new Uint8Array([1, 2, 3]);
  const message = (film: unknown) => ({ id: 7, args: [{ buffer: bytes, mime: 'audio/webm' }, new Uint8Array([]), 'ä', film] });
  // The blob holds 8 + 3 = 11 bytes and comes back as a plain `Uint8Array`; the empty array keeps
  // its place with length 0.
  const parts = partsOf(message(new Blob(['{"acts":', '[]}'])));
  assert.ok(Array.isArray(parts));
  const frame = new Uint8Array(await new Blob(parts).arrayBuffer());
  assert.deepEqual(decodeMessage(frame), message(new TextEncoder().encode('{"acts":[]}')));
});

test('a message without bytes is plain JSON', () => {
  const message = { id: 1, args: [{ acts: [{ layers: [{ shots: [null, 'x'] }] }] }] };
  assert.equal(partsOf(message), JSON.stringify(message));
  assert.deepEqual(decodeMessage(JSON.stringify(message)), message);
});
