/*
 * Takes the handlers for the outside agents' server through a fresh studio in one run, where each
 * step builds on the settings the earlier ones stored.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { testStudio } from '../../test/support/studio.ts';
import { mcpHandlers, mcpSelfcheck } from './mcpControl.ts';

test('the token is made once and replaced on request; the switch is remembered', async (t) => {
  const studio = await testStudio(t);
  const { mcpStatus, mcpSetEnabled, mcpRotateToken, mcpConfig } = mcpHandlers(studio);
  const { token, error, ...first } = await mcpStatus();
  assert.deepEqual(first, { enabled: true, running: false, url: '', port: 41777 });
  // 24 random bytes are 192 bits, at 6 bits a character 32 characters of base64url, without
  // padding.
  assert.match(token, /^[\w-]{32}$/);
  assert.ok(error);
  // The first status stored the token it made; a second one has to read that back.
  assert.equal((await mcpStatus()).token, token);
  assert.deepEqual(mcpSelfcheck(studio), { ok: false, step: 'start', error });

  const off = { enabled: false, running: false, url: '', port: 41777, token, error: '' };
  assert.deepEqual(await mcpSetEnabled(false), off);
  // Switched off, the status carries no error, so the check falls back to its own sentence.
  assert.equal(mcpSelfcheck(studio).error, 'host not running (disabled in Settings?)');
  const rotated = await mcpRotateToken();
  assert.notEqual(rotated.token, token);
  assert.deepEqual(await mcpStatus(), { ...off, token: rotated.token });
  assert.deepEqual(await mcpConfig('cursor'), { ok: false, error: 'The MCP server is not running — switch it on first.' });

  // '0' and 'any' yield no usable number and give the default port, 41777.
  for (const [stored, port] of [['5000', 5000], ['0', 41777], ['any', 41777]] as const) {
    studio.database.setSetting('mcpPort', stored);
    assert.equal((await mcpStatus()).port, port);
  }
});
