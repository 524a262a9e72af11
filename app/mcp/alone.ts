import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { readRecords } from '../accounts/database.ts';
import { SERVICES } from '../core/services.ts';
import { askOnlyFor } from '../files/exists.ts';
import { genLog } from '../generation/genLog.ts';
import { openWeb } from '../net/web.ts';
import { findFolders } from '../platform/folders.ts';
import { CLOSED, openSecretBox, readMasterKey, type SecretBox } from '../platform/secrets.ts';
import { ANSWER_WITHIN_MS, createFilms } from '../project/films.ts';
import { findFfmpeg } from '../render/ffmpeg/find.ts';
import { isOnStrangeShare } from '../settings/shares.ts';
import { APP_NAME } from '../shell/carryOver.ts';
import type { Machine } from '../studio.ts';
import { buildServer } from './server.ts';
import { createSession } from './session.ts';
import { keepOutputClean } from './standardOutput.ts';

/**
 * The server for outside agents as a program of its own: a client starts it and speaks over its standard input and
 * output, whether the studio runs or not. It runs from the folder `dist` of the program.
 */

keepOutputClean();
process.on('uncaughtException', (error) => console.error('uncaughtException:', error.stack ?? error));

/** A store that was locked may be open by now; one that still asks the person is not asked twice. */
function keyStore(): () => Promise<SecretBox> {
  let box: Promise<SecretBox> | undefined;
  const open = (): Promise<SecretBox> =>
    openSecretBox(() =>
      readMasterKey().catch((error: unknown) => {
        box = undefined;
        throw error;
      }),
    );
  return () => (box ??= open());
}

async function start(): Promise<void> {
  // Clients hand on little of the user's surroundings, and without this the key store is not found.
  if (process.platform === 'linux') process.env.XDG_RUNTIME_DIR ??= `/run/user/${process.getuid!()}`;
  const folders = await findFolders(dirname(dirname(fileURLToPath(import.meta.url))));
  const { version } = JSON.parse(await readFile(join(folders.program, 'package.json'), 'utf8')) as { version: string };
  const userData = join(folders.appData, APP_NAME);
  const secrets = keyStore();
  const lasting = {
    userData,
    version,
    services: SERVICES,
    ffmpeg: findFfmpeg(process.platform, process.env),
    web: openWeb(SERVICES, 1, genLog({ userData }, 'JOB')),
  };
  const machine = async (needsKeys: boolean): Promise<Machine> => ({
    ...lasting,
    platform: { system: process.platform, folders, secrets: needsKeys ? await secrets() : CLOSED },
    database: await readRecords(userData),
  });
  const session = createSession({
    films: createFilms((folder) => console.warn(`the lock of ${folder} could not be refreshed`)),
    async machine({ needsKeys }) {
      const now = await machine(needsKeys);
      askOnlyFor((path) => !isOnStrangeShare(now, path));
      return now;
    },
  });

  const end = (options?: { patiently: boolean }): void => void session.leave(options).finally(() => process.exit(0));
  const endNow = (): void => {
    end();
    void wait(ANSWER_WITHIN_MS).then(() => process.exit(0));
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, endNow);
  // The kit doesn't tell of the end of its input. What a service has in hand by then is paid for.
  process.stdin.once('end', () => end({ patiently: true }));

  await buildServer(session).connect(new StdioServerTransport());
  console.error(`zemro-mcp ready (${version})`);
}

start().catch((error: unknown) => {
  console.error('zemro-mcp boot failed:', error instanceof Error ? error.stack : error);
  process.exit(1);
});
