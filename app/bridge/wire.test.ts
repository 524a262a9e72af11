import assert from 'node:assert/strict';
import { test } from 'node:test';
import { decodeMessage, encodeMessage } from './wire.ts';

test('bytes survive the way between texts, in their order', () => {
  const message = {
    id: 7,
    args: [{ buffer: new Uint8Array([1, 2, 3]), mime: 'audio/webm' }, new Uint8Array([]), 'ä', new Uint8Array([9])],
  };
  const frame = encodeMessage(message);
  assert.ok(frame instanceof Uint8Array);
  assert.deepEqual(decodeMessage(frame), message);
});

test('a message without bytes is plain JSON', () => {
  const message = { id: 1, args: [{ acts: [{ layers: [{ shots: [null, 'x'] }] }] }] };
  assert.equal(encodeMessage(message), JSON.stringify(message));
  assert.deepEqual(decodeMessage(JSON.stringify(message)), message);
});
