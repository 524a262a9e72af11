/*
 * Checks that no two requests or events share a channel string.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { EVENTS } from '../events.ts';
import { REQUESTS } from './index.ts';

test('every channel has one member, and every event and request its own channel', () => {
  const channels = [...Object.values(REQUESTS), ...Object.values(EVENTS), 'app:flushSaveDone'];
  // A Set drops repeats, so a single duplicate leaves size below length.
  assert.equal(new Set(channels).size, channels.length);
});
