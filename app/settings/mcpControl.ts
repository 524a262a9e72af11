/*
 * Answers the settings page's requests about the server for outside agents, from settings kept in
 * the database. The handlers that change something store it first and then answer with a status
 * read anew, so the page sees what was stored. The same status feeds the start that only checks
 * the server.
 */
import { randomBytes } from 'node:crypto';
import type { Handlers } from '../bridge/requests/index.ts';
import { refuse } from '../core/answers.ts';
import { readNumber } from '../core/values.ts';
import type { Studio } from '../studio.ts';
import { isOn, readSetting, SETTINGS } from './settings.ts';
import type { McpStatus } from './types.ts';

type McpMember = 'mcpStatus' | 'mcpSetEnabled' | 'mcpRotateToken' | 'mcpConfig';

const NOT_BUILT = 'The server for outside agents is still being built.';

/**
 * Overwrites the stored token, so the earlier one is gone as soon as this returns.
 */
function newToken({ database }: Studio): string {
  const token = randomBytes(24).toString('base64url');
  database.setSetting('mcpToken', token);
  return token;
}

/**
 * Reading the status can write: if no token is stored yet, one is made and kept. A port of 0 or
 * one that isn't a number gives way to the default.
 */
function mcpStatus(studio: Studio): McpStatus {
  const enabled = isOn(studio, 'mcpEnabled');
  return {
    enabled,
    running: false,
    url: '',
    port: readNumber(readSetting(studio, 'mcpPort')) || Number(SETTINGS.mcpPort),
    token: readSetting(studio, 'mcpToken') || newToken(studio),
    error: enabled ? NOT_BUILT : '',
  };
}

/** The answer of a start that only checks the server for outside agents. */
export const mcpSelfcheck = (studio: Studio): { ok: false; step: 'start'; error: string } => ({
  ok: false,
  step: 'start',
  error: mcpStatus(studio).error || 'host not running (disabled in Settings?)',
});

export const mcpHandlers = (studio: Studio): Handlers<McpMember> => ({
  mcpStatus: () => mcpStatus(studio),

  mcpSetEnabled(on) {
    // Whatever the page sends is reduced to true or false, so a missing value switches off.
    studio.database.setSetting('mcpEnabled', Boolean(on));
    return mcpStatus(studio);
  },

  mcpRotateToken() {
    newToken(studio);
    return mcpStatus(studio);
  },

  mcpConfig: () => refuse('The MCP server is not running — switch it on first.'),
});
