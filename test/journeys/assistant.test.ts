/*
 * Talks to the assistant through the app's own calls, while scripted answers stand in for the
 * model and test services for the sellers of pictures. An entry pushed to the script answers one
 * request, so a turn that uses a tool needs two: the tool call, then the closing words. The tests
 * read the requests that came in, the film on disk and the history, not just the page. Gates hold
 * an answer back, which fixes the moment at which a user types, leaves or crashes the app.
 */
import assert from 'node:assert/strict';
import { test, type TestContext } from 'node:test';
import type { Dict } from '../../app/core/values.ts';
import { gate } from '../support/gate.ts';
import { descOnDisk, openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';
import { strictModels } from '../support/strictModels.ts';

const call = (name: string, input: Dict = {}): Dict => ({ type: 'tool_use', name, input });

/**
 * Shots get the codes S01, S02 and so on and lose their stills, so the tools can name them and
 * count what is missing. The keys are saved once the board is open, because the assistant and the
 * picture service need them before a turn.
 */
async function boardWithAssistant(t: TestContext) {
  const [models, providers] = [await strictModels(t), await startProviders(t)];
  const board = await openBoard(t, async (shots) => shots.forEach((shot, index) => Object.assign(shot, { code: `S0${index + 1}`, src: '', references: [], characters: [] })), {
    services: { ...providers.services, ...models.services },
    pace: 0.01,
  });
  await board.app.api('saveApiKey', 'claude-key');
  await board.app.api('saveProviderKey', 'atlas', 'a-good-key-0000');
  return { ...models, ...board, providers, card: (words: string) => board.app.page.waitForFunction((text) => document.querySelector('.card')?.textContent?.includes(text), {}, words) };
}

test('the assistant answers about the film and changes it, while its user types on the board', async (t) => {
  const { app, folder, script, asked, refusals, describe, card } = await boardWithAssistant(t);
  script.push({ blocks: [call('project_status')] }, { text: 'Five.' });
  assert.deepEqual(await app.api('agentSend', { text: 'How many shots have no still?' }), { ok: true });
  // The second request carries the tool's result back. It is JSON inside a string, so turning the
  // messages into JSON once more puts a backslash before each of its quotes.
  assert.match(JSON.stringify(asked[1]!.body.messages), /\\"missingImage\\":5/);

  const colder = [call('set_shot_prompt', { code: 'S01', prompt: 'A quay in cold blue light' }), call('set_shot_title', { code: 'S01', title: 'The cold quay' })];
  const seen = gate();
  // The closing answer waits for the gate, so the turn is still running when the user types into
  // the second shot.
  script.push({ blocks: colder }, { text: 'Colder now.', until: seen.opened });
  const turn = app.api('agentSend', { text: 'Make all night shots colder' });
  await describe(1, 'typed meanwhile');
  await card('The cold quay');
  seen.open();
  await turn;
  // Both edits must survive in one file. If either side saved an older copy of the film, the
  // other's text would be lost.
  await until('both are in the file', async () => (await descOnDisk(folder, 0)) === 'A quay in cold blue light' && (await descOnDisk(folder, 1)) === 'typed meanwhile');
  assert.deepEqual(refusals, []);
});

test('nothing is bought before the click, two clicks buy once, and one after Stop buys nothing', async (t) => {
  const { app, folder, script, asked, providers } = await boardWithAssistant(t);
  const order = { blocks: [call('generate_images', { shots: ['S01'] })] };
  // Waits until a card is open and gives back its id, which a confirmation has to name.
  const cardShown = async (): Promise<string> => {
    await until('the card is there', async () => (await app.api('agentHistory')).card !== null);
    return (await app.api('agentHistory')).card!.reqId;
  };
  script.push(order, { text: 'Here it is.' });
  const turn = app.api('agentSend', { text: 'Make the first still' });
  const reqId = await cardShown();
  assert.equal(providers.asked.length, 0);
  // Both confirmations name the same card and are sent without waiting for each other. Which one
  // wins isn't fixed, so the answers are sorted before they are compared.
  const clicks = await Promise.all([1, 2].map(() => app.api('agentConfirm', { reqId, approved: true })));
  assert.deepEqual(clicks.map(({ ok }) => ok).sort(), [false, true]);
  await turn;
  assert.equal(providers.orders.length, 1);
  assert.match(JSON.stringify(asked[1]!.body.messages), /\\"generated\\":1/);
  assert.match((await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!.src, /^ai-generated\//);
  await app.page.waitForFunction(() => document.querySelector('.card img'));

  script.push(order);
  const stopped = app.api('agentSend', { text: 'And again' });
  const late = await cardShown();
  await app.api('agentStop');
  // The id was valid a moment ago, but Stop has settled the card, and a late yes is refused. The
  // count of orders below stays at 1.
  assert.equal((await app.api('agentConfirm', { reqId: late, approved: true })).ok, false);
  await stopped;
  assert.equal(providers.orders.length, 1);
});

test('leaving the board, signing out and a crash in the middle of a turn lose nothing of it', async (t) => {
  const { app, folder, script, asked } = await boardWithAssistant(t);
  // Nobody keeps this gate, so it never opens and the second answer never comes. The turn hangs
  // after its tool has run.
  const work = (title: string) => [{ blocks: [call('set_shot_prompt', { code: 'S01', prompt: title })] }, { text: 'an answer without an end', until: gate().opened }];
  const begin = async (text: string): Promise<void> => {
    const before = asked.length;
    // Nobody waits for the answer: the page that asked may be gone by then.
    await app.page.evaluate((words) => void (window as unknown as { api: { agentSend(wish: object): Promise<unknown> } }).api.agentSend({ text: words }).catch(() => undefined), text);
    // The first request brings the tool call, the second its result. Once two more have come in,
    // the change has been made and the turn is waiting.
    await until('the assistant is in the middle of it', () => asked.length === before + 2);
  };
  /** A request that leads to another page takes its own page away, and with it the answer. */
  const leaving = async (member: 'openProject' | 'logout', ...args: unknown[]): Promise<void> => {
    // The wait is set up before the call, since the new page could otherwise arrive before anyone
    // looks for it.
    const arrived = app.page.waitForNavigation({ waitUntil: 'load' });
    await app.page.evaluate((name, given) => void (window as unknown as { api: Record<string, (...given: unknown[]) => unknown> }).api[name]!(...given), member, args);
    await arrived;
  };
  const signIn = async (): Promise<void> => {
    assert.equal((await app.api('login', 'Owner', 'long enough')).ok, true);
    const [film] = await app.api('listProjects');
    await leaving('openProject', film!.id);
  };
  const said = async (): Promise<string> => (await app.api('agentHistory')).rows.map(({ text }) => text).join(' | ');

  script.push(...work('one'));
  await begin('Rename it');
  // Going to the projects page doesn't end the turn, only the Stop after it does.
  await app.go('projects');
  assert.equal((await app.api('agentHistory')).isRunning, true);
  await app.api('agentStop');
  await until('the turn has ended', async () => !(await app.api('agentHistory')).isRunning);

  script.push(...work('two'));
  await begin('Rename it again');
  await app.kill();
  await app.restart();
  // Read before anyone signs in or opens the film again, so the text must have been written before
  // the crash.
  assert.equal(await descOnDisk(folder, 0), 'two');
  await signIn();
  // The stopped turn has left a row of its own between the two requests, and the request cut off
  // by the crash is there as well.
  assert.match(await said(), /Rename it \| HINWEIS.* \| Rename it again/);

  script.push(...work('three'));
  await begin('Once more');
  await leaving('logout');
  // Signed out, the history is empty. After signing in and opening the film it is back.
  assert.equal(await said(), '');
  await signIn();
  assert.match(await said(), /Once more/);
  assert.equal(await descOnDisk(folder, 0), 'three');
});
