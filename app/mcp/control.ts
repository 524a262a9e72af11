import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { Handlers } from '../bridge/requests/index.ts';
import { messageOf, refuse } from '../core/answers.ts';
import { turns } from '../core/turns.ts';
import { readNumber } from '../core/values.ts';
import { isOn, readSetting, SETTINGS } from '../settings/settings.ts';
import type { McpStatus } from '../settings/types.ts';
import type { Studio } from '../studio.ts';
import { ALONE, configFor, configForAlone, type Program } from './clients.ts';
import type { Host } from './host.ts';
import type { SelfCheck } from './selfcheck.ts';
import { createSession } from './session.ts';

type McpMember = 'mcpStatus' | 'mcpSetEnabled' | 'mcpRotateToken' | 'mcpConfig';

/** The studio's side of the server for outside agents: whether it runs, and who may speak to it. */
export type McpControl = {
  handlers: Handlers<McpMember>;
  /** Starts the server unless it runs or is switched off. Its status tells of a failure. */
  start(): Promise<void>;
  /** Ends the server and all that agents have under way. */
  stop(): Promise<void>;
  selfcheck(): Promise<SelfCheck>;
};

/** By its full path, for clients know little of where the user's programs lie. */
function ownProgram(program: string): Program {
  const { XDG_CONFIG_HOME } = process.env;
  return {
    command: process.execPath,
    args: [join(program, 'dist', 'mcp.js')],
    ...(XDG_CONFIG_HOME && { env: { XDG_CONFIG_HOME } }),
  };
}

export function createMcpControl(studio: Studio): McpControl {
  const { database, films, platform } = studio;
  // It outlives every start and stop, and so does what was spent.
  const session = createSession({ films, machine: async () => studio });
  const inTurn = turns();
  let host: Host | undefined;
  let failure = '';

  function newToken(): string {
    const token = randomBytes(24).toString('base64url');
    database.setSetting('mcpToken', token);
    return token;
  }
  const tokenNow = (): string => readSetting(studio, 'mcpToken') || newToken();
  const firstPort = (): number => readNumber(readSetting(studio, 'mcpPort')) || Number(SETTINGS.mcpPort);

  const status = (): McpStatus => ({
    enabled: isOn(studio, 'mcpEnabled'),
    running: host !== undefined,
    url: host?.url ?? '',
    port: host?.port ?? firstPort(),
    token: tokenNow(),
    error: failure,
  });

  async function begin(): Promise<void> {
    if (host || !isOn(studio, 'mcpEnabled')) return;
    try {
      const { startHttpHost } = await import('./host.ts');
      host = await startHttpHost({ session, port: firstPort(), token: tokenNow(), log: (text) => console.error(`[mcp] ${text}`) });
      failure = '';
    } catch (error) {
      failure = messageOf(error);
      console.error(`[mcp] host not started: ${failure}`);
    }
  }

  async function shut(): Promise<void> {
    const ended = host;
    host = undefined;
    await ended?.close();
  }

  async function end(): Promise<void> {
    await shut();
    await session.leave();
  }

  /** Nobody is heard any more, and what a service has in hand for them is paid for and comes to its end. */
  async function endPatiently(): Promise<void> {
    await shut();
    session.leave({ patiently: true }).catch((error: unknown) => console.error(`[mcp] ${messageOf(error)}`));
  }

  /** One after the other, so that at most one server ever runs. */
  const next = (...steps: (() => void | Promise<void>)[]): Promise<McpStatus> =>
    inTurn('', async () => {
      for (const step of steps) await step();
      return status();
    });

  return {
    start: async () => void (await next(begin)),
    stop: async () => void (await next(end)),

    async selfcheck() {
      const { running, url, token, error } = await next(begin);
      if (!running) return { ok: false, step: 'start', error: error || 'host not running (disabled in Settings?)' };
      return (await import('./selfcheck.ts')).selfcheck(url, token);
    },

    handlers: {
      mcpStatus: () => next(),

      mcpSetEnabled(on) {
        database.setSetting('mcpEnabled', Boolean(on));
        failure = '';
        return next(on ? begin : endPatiently);
      },

      mcpRotateToken: () => next(() => void newToken(), endPatiently, begin),

      mcpConfig(kind) {
        if (kind === ALONE) return configForAlone(ownProgram(platform.folders.program));
        return host ? configFor(kind, { url: host.url, token: tokenNow() }) : refuse('The MCP server is not running — switch it on first.');
      },
    },
  };
}
