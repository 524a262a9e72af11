/*
 * Measures what an MCP client waits for when it reads and edits a long film over HTTP. Host,
 * session and client run in this one process, and a film folder on disk lies beneath them. Reading
 * tools are set against one load of the film, and a hundred title changes against a hundred loads
 * and saves done directly. The project has to be opened through the session before the other tools
 * are called.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { openDatabase } from '../../app/accounts/database.ts';
import type { Dict } from '../../app/core/values.ts';
import { startHttpHost } from '../../app/mcp/host.ts';
import { createSession } from '../../app/mcp/session.ts';
import { TOOLS } from '../../app/mcp/tools/index.ts';
import { createFilms } from '../../app/project/films.ts';
import { boardShots } from '../../app/project/boardOrder.ts';
import { loadProject, saveProject } from '../../app/project/projectFile/index.ts';
import type { Machine } from '../../app/studio.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { compared, timed } from './figures.ts';

const RUNS = 11;
const EDITS = 100;
/** They ask services, or look at files. */
const LOOKS_FARTHER = new Set(['zemro_list_voices', 'zemro_production_status']);

/** What an agent waits for that works on a film of 1,300 shots. */
export async function outsideAgents(): Promise<void> {
  const root = mkdtempSync(join(tmpdir(), 'zemro-agents-'));
  const folder = join(root, 'film');
  mkdirSync(folder);
  await saveProject(folder, bigFilm({ shots: 1300, history: 6, timeline: true }));
  const secrets = { available: false, encrypt: () => new Uint8Array(), decrypt: () => '' };
  const folders = { documents: root } as Machine['platform']['folders'];
  // The object holds just the user data folder, the platform and the database, hence the cast
  // through unknown. A session that comes to need more of a machine must be given it here.
  const machine = { userData: root, platform: { system: process.platform, folders, secrets }, database: await openDatabase(root) } as unknown as Machine;
  const session = createSession({ films: createFilms(() => undefined), machine: async () => machine });
  // Port 0 lets the system pick a free one, so the client has to take the address from the host.
  // The token must match the bearer header below.
  const host = await startHttpHost({ session, port: 0, token: 'bench', log: () => undefined });
  const client = new Client({ name: 'bench', version: '1' });
  const headers = { Authorization: 'Bearer bench' };
  await client.connect(new StreamableHTTPClientTransport(new URL(host.url), { requestInit: { headers } }));
  const call = (name: string, args: Dict = {}): Promise<unknown> => client.callTool({ name, arguments: args });
  await call('zemro_open_project', { project: folder });

  const load = await timed(RUNS, () => loadProject(folder));
  for (const { name, effect, needsFilm } of TOOLS) {
    // Reading tools leave the film as it is, so repeated calls meet the same work and the load
    // measured above stays a fair baseline.
    if (effect === 'reads' && needsFilm && !LOOKS_FARTHER.has(name)) {
      compared(name, await timed(RUNS, () => call(name, { shot: 'S01' })), 'loading the film', load);
    }
  }

  const { code } = boardShots(await loadProject(folder))[0]!;
  // Both ways of editing share this counter, so no title comes twice and no edit is without a
  // change. With the warm-up run, the tool writes takes 1 to 200 and the direct way 201 to 400.
  let take = 0;
  const edit = async (): Promise<void> => {
    for (let left = EDITS; left; left--) await call('zemro_set_shot_title', { code, title: `Take ${(take += 1)}` });
  };
  const byHand = async (): Promise<void> => {
    for (let left = EDITS; left; left--) {
      const film = await loadProject(folder);
      boardShots(film)[0]!.title = `Take ${(take += 1)}`;
      // The revision that came with this load is handed back with the save.
      await saveProject(folder, film, film._rev);
    }
  };
  compared(`${EDITS} small edits`, await timed(1, edit), `${EDITS} loads and saves`, await timed(1, byHand));
  // The client goes first, then the host it talks to, then the session, and the folder last, when
  // they have finished with it.
  await client.close();
  await host.close();
  await session.leave();
  rmSync(root, { recursive: true, force: true });
}
