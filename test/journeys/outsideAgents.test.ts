/*
 * Drives the studio from outside through MCP clients, as an editor or another agent would, and
 * checks that board, film file and agent stay in step. The first two tests copy the HTTP settings
 * out of the running app and work on the film its window has open; the third starts the server as
 * a process of its own over stdio. Tool answers arrive as JSON text, which the client helper
 * unpacks. The film folder on disk and its lock file are the shared state: changes are awaited
 * there or on the board, since both sides write at their own pace.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { cp, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { Dict } from '../../app/core/values.ts';
import { languageModels } from '../support/languageModels.ts';
import { gate } from '../support/gate.ts';
import { boardHands } from '../support/hands.ts';
import { descOnDisk, openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';
import { startApp, type App } from '../support/startApp.ts';

/**
 * Performs the MCP handshake before handing anything out, so a caller can use the tools at once.
 * Tools are called by their short name: "status" goes out as "zemro_status". The answer is the
 * JSON in the first content item, so a tool that answered with plain text would fail in the parse.
 * The client is closed when the test ends, also when a test has closed it before.
 */
async function connected(t: TestContext, transport: Transport) {
  const client = new Client({ name: 'an editor', version: '1' });
  await client.connect(transport);
  t.after(() => client.close());
  return {
    close: () => client.close(),
    tools: async (): Promise<string[]> => (await client.listTools()).tools.map(({ name }) => name),
    async call(name: string, args: Dict = {}): Promise<Dict> {
      const { content } = await client.callTool({ name: `zemro_${name}`, arguments: args });
      return JSON.parse((content as { text: string }[])[0]!.text) as Dict;
    },
  };
}

/**
 * The entry differs by client: an address with headers for HTTP, a command with arguments for
 * stdio. Callers name the shape they expect, and nothing checks it at run time.
 */
type Config<Server> = { mcpServers: { zemro: Server } };

/** What the settings page copies for a client. */
async function copied<Server>(app: App, kind: string): Promise<Server> {
  const config = await app.api('mcpConfig', kind);
  assert.equal(typeof config, 'string');
  return (JSON.parse(config as string) as Config<Server>).mcpServers.zemro;
}

test('an agent works on the film on the board while its user types there', async (t) => {
  const { app, folder, shown, describe } = await openBoard(t);
  // The condition itself switches the server on, and holds once the answer says it is running.
  // Only then is there something to connect to.
  await until('the server runs', async () => (await app.api('mcpSetEnabled', true)).running);
  const { url, headers } = await copied<{ url: string; headers: Record<string, string> }>(app, 'cursor');
  // The copied headers go along with each HTTP request, since the transport passes requestInit on
  // to fetch.
  const agent = await connected(t, new StreamableHTTPClientTransport(new URL(url), { requestInit: { headers } }));
  assert.equal((await agent.tools())[0], 'zemro_status');

  // The window holds this film already. The agent joins it through the same app, whereas a
  // separate process is turned away by the lock, as the last test shows.
  const { opened } = await agent.call('open_project', { project: folder });
  assert.equal((opened as Dict).shots, 5);
  const { id, code } = await shown(0);
  // The takes are written one after another, each awaited, so the text that must remain is the
  // fifth.
  const edit = async (): Promise<void> => {
    for (let take = 1; take <= 5; take++) assert.ok((await agent.call('set_shot_prompt', { code, prompt: `A door opens, take ${take}` })).ok);
  };
  // Not awaited here: the agent's five writes are meant to overlap with the typing in the second
  // shot.
  const edits = edit();
  for (const words of ['A han', 'A hand', 'A hand waves']) await describe(1, words);
  await edits;
  // The agent wrote shot 0 and the user shot 1. Each must end with its own last text, which fails
  // if either side saves a stale copy of the whole film.
  await until('the board shows what the agent wrote', async () => (await shown(0)).desc === 'A door opens, take 5');
  assert.equal((await shown(1)).desc, 'A hand waves');
  await until('both are kept', async () => (await descOnDisk(folder, 0)) === 'A door opens, take 5' && (await descOnDisk(folder, 1)) === 'A hand waves');
  // The prompt was addressed by the shot's code, the title by its id; the tools take either.
  assert.equal((await agent.call('set_shot_title', { id, title: 'Arrival' })).ok, true);

  // Switched off, it leaves the film to the window alone.
  await app.api('mcpSetEnabled', false);
  // The refused call shows that the connection is dead, and the lock still lying in the folder
  // shows that the window has kept the film.
  await assert.rejects(agent.call('status'));
  assert.ok(existsSync(join(folder, '.zemro-lock')));
});

test('an agent makes a film from its shots to its export, and the board shows each piece', async (t) => {
  const providers = await startProviders(t);
  const models = await languageModels(t);
  // A prompt that asks for strict JSON gets this character back. The name Mara used further down
  // comes from here, as the concept given to the tool names nobody.
  models.reply(/return STRICT JSON/, { text: JSON.stringify({ name: 'Mara', description: 'a woman in grey' }) });
  // Where both sets name the same service, the language models win, being spread last.
  const { app, folder, shown } = await openBoard(t, undefined, { services: { ...providers.services, ...models.services }, pace: 0 });
  await app.api('saveApiKey', 'claude-key');
  await app.api('saveProviderKey', 'atlas', 'a-key');
  await app.api('elevenlabsSaveKey', 'a-key');
  await until('the server runs', async () => (await app.api('mcpSetEnabled', true)).running);
  const { url, headers } = await copied<{ url: string; headers: Record<string, string> }>(app, 'cursor');
  const agent = await connected(t, new StreamableHTTPClientTransport(new URL(url), { requestInit: { headers } }));
  // For steps that must succeed: an answer that is ok but reports something failed counts as a
  // failure too. Where a failure is expected, the test uses agent.call directly.
  const done = async (name: string, args: Dict = {}): Promise<Dict> => {
    const answer = await agent.call(name, args);
    assert.ok(answer.ok && !answer.failed, `${name}: ${JSON.stringify(answer)}`);
    return answer;
  };
  await done('open_project', { project: folder });
  const { id, code } = await shown(0);
  const scope = [id];

  await done('generate_character_sheet', { concept: 'a detective', views: ['front', 'side'], confirm: true });
  await done('set_shot_characters', { code, characters: ['Mara'] });
  const { cost } = ((await done('list_models')).image as Dict[]).find(({ key }) => key === 'seedream-v5-lite')!;
  // Without confirm the tool only answers with its plan and price. The same call with confirm set,
  // just below, makes the picture and lists it under done. A missing price becomes NaN and fails
  // the comparison as well.
  const plan = await done('generate_image', { modelKey: 'seedream-v5-lite', scope });
  assert.ok(Number(plan.unitCost) >= Number(cost));
  const [still] = (await done('generate_image', { modelKey: 'seedream-v5-lite', scope, confirm: true })).done as Dict[];
  await until('the still is on the board', async () => (await shown(0)).src === still!.file);
  await done('set_shot_vo', { code, line: 'Who is there?', speaker: 'Mara' });
  // The line names its speaker and the voice is tied to that speaker, so both must be set before
  // the voice-over is made.
  await done('assign_voice', { speaker: 'Mara', voice: String(((await done('list_voices')).voices as Dict[])[0]!.id) });
  await done('generate_voiceover', { scope, confirm: true });
  const [clip] = (await done('generate_video', { modelKey: 'seedance-2-i2v', scope, confirm: true })).done as Dict[];
  await until('the clip is on the board', async () => (await shown(0)).video === clip!.file);
  const adopted = await done('adopt_shot_image', { shot: (await shown(1)).code, url: `${providers.services.atlas}/files/1.jpg` });
  await until('the adopted picture is on the board', async () => (await shown(1)).src === adopted.src);

  // Its user deletes a shot while its still is made, and thinks better of it.
  const { id: gone } = await shown(2);
  // Earlier orders have polled already. Remembering how many requests there were lets the wait
  // below look at new ones alone.
  const polls = providers.asked.length;
  const deleted = gate();
  // The provider's next poll is held back until the gate opens, which places the deletion between
  // the order and its result on every run.
  providers.next('poll', { until: deleted.opened });
  const making = agent.call('generate_image', { modelKey: 'seedream-v5-lite', scope: [gone], confirm: true });
  await until('the still is in the making', () => providers.asked.slice(polls).some(({ step }) => step === 'poll'));
  // The shot is removed through the board's own edit, not in the file, so that it becomes a step
  // that undo can take back.
  await boardHands(app.page, ({ edit, openProject }) => void edit('Delete shot', () => openProject().acts[0]!.layers[0]!.shots.splice(2, 1)));
  // The gate must stay shut until the deletion has reached the disk, or the picture could still
  // find its shot.
  await until('the film has forgotten the shot', async () => !JSON.stringify((await readFilm(folder)).acts).includes(gone));
  deleted.open();
  // The order is reported as failed, yet it names the file that was made. After the undo the shot
  // must carry exactly this file.
  const [lost] = (await making).failures as Dict[];
  assert.match(String(lost!.error), /Target shot was deleted/);
  await boardHands(app.page, ({ doUndo }) => doUndo());
  await until('the shot is back with its still', async () => (await shown(2)).id === gone && (await shown(2)).src === lost!.file);

  // One shot with one spoken line goes in, so the counts must be one and one.
  const film = await done('export_film', { shots: [code], resolution: '480p' });
  assert.ok(existsSync(String(film.absolutePath)));
  assert.deepEqual([film.shots, film.voiceOvers], [1, 1]);

  // The same on the desk.
  const { page } = app;
  await app.go('create');
  await page.locator('#sbbtn:not([hidden])').click();
  await page.locator(`#sb-inner [data-sid=${gone}] .no`).click();
  const deletedToo = gate();
  providers.next('poll', { until: deletedToo.opened });
  // Counts the polls so far, so that the wait below is for the one this order causes.
  const before = providers.asked.filter(({ step }) => step === 'poll').length;
  const makingToo = agent.call('generate_image', { modelKey: 'seedream-v5-lite', scope: [gone], confirm: true });
  await providers.once('poll', before + 1);
  await page.keyboard.press('Delete');
  await page.locator('[data-click=sbDeleteRun]').click();
  // Searches the saved acts as text, which serves for a shot's id as well as for the path of a
  // picture.
  const isThere = async (words: string): Promise<boolean> => JSON.stringify((await readFilm(folder)).acts).includes(words);
  await until('the film has forgotten the shot', async () => !(await isThere(gone)));
  deletedToo.open();
  const file = String(((await makingToo).failures as Dict[])[0]!.file);
  // The undo keys are pressed only after the work display has gone.
  await page.waitForFunction(() => !document.getElementById('work')!.checkVisibility());
  await page.keyboard.down('Control');
  await page.keyboard.press('z');
  await page.keyboard.up('Control');
  // Looks for the picture's path instead of the shot's id: the shot has to return together with
  // its still.
  await until('the shot is back with its still', () => isThere(file));
});

test('an agent starts the server by itself, beside a studio that has another film open', async (t) => {
  const { app, folder } = await openBoard(t);
  const other = await mkdtemp(join(tmpdir(), 'zemro-other-'));
  t.after(() => rm(other, { recursive: true, force: true }));
  // The lock stays behind, or the copy would look as if the studio had it open too.
  await cp(folder, other, { recursive: true, filter: (path) => !path.endsWith('.zemro-lock') });

  const program = await copied<{ command: string; args: string[] }>(app, 'alone');
  // The process gets the folder above the app's user data as its configuration home, and so finds
  // the same settings: it lists the film the studio knows.
  const env = { HOME: process.env.HOME!, PATH: process.env.PATH!, XDG_CONFIG_HOME: dirname(app.userData) };
  const agent = await connected(t, new StdioClientTransport({ ...program, env, stderr: 'ignore' }));
  const { projects } = await agent.call('list_projects');
  // The copy is not on the list, yet it can be opened by its path below.
  assert.deepEqual((projects as Dict[]).map(({ folder }) => folder), [folder]);
  assert.match(String((await agent.call('open_project', { project: folder })).error), /^Project is locked by another process/);

  assert.equal((await agent.call('open_project', { project: other })).ok, true);
  assert.equal((await agent.call('set_shot_prompt', { code: 'S01', prompt: 'Rain on a window' })).ok, true);
  // Read without waiting: once the tool has answered ok, the text must be on disk.
  assert.equal(await descOnDisk(other, 0), 'Rain on a window');
  assert.ok(existsSync(join(other, '.zemro-lock')));
  // Closing the client ends the process it started, and the film's lock must go with it.
  await agent.close();
  await until('the film is free again', () => !existsSync(join(other, '.zemro-lock')));

  // A second start of the studio finds the first one, has it try its server, and prints what came of it.
  const ended: Error = await startApp({ userData: app.userData, args: ['--mcp-selfcheck'] }).then(() => assert.fail('it went on'), (error: Error) => error);
  const line = JSON.parse(ended.message.split('\n')[1]!) as Dict;
  assert.deepEqual([line.ok, line.tools], [true, (line.names as string[]).length]);
});
