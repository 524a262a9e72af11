import assert from 'node:assert/strict';
import { test, type TestContext } from 'node:test';
import type { Dict } from '../../app/core/values.ts';
import { descOnDisk, openBoard, until } from '../support/openBoard.ts';
import { strictModels } from '../support/strictModels.ts';

const call = (name: string, input: Dict = {}): Dict => ({ type: 'tool_use', name, input });

async function boardWithAssistant(t: TestContext) {
  const models = await strictModels(t);
  const board = await openBoard(t, async (shots) => shots.forEach((shot, index) => Object.assign(shot, { code: `S0${index + 1}`, src: '' })), { services: models.services });
  await board.app.api('saveApiKey', 'claude-key');
  return { ...models, ...board, card: (words: string) => board.app.page.waitForFunction((text) => document.querySelector('.card')?.textContent?.includes(text), {}, words) };
}

test('the assistant answers about the film and changes it, while its user types on the board', async (t) => {
  const { app, folder, script, asked, refusals, describe, card } = await boardWithAssistant(t);
  script.push({ blocks: [call('project_status')] }, { text: 'Five.' });
  assert.deepEqual(await app.api('agentSend', { text: 'How many shots have no still?' }), { ok: true });
  assert.match(JSON.stringify(asked[1]!.body.messages), /\\"missingImage\\":5/);

  const colder = [call('set_shot_prompt', { code: 'S01', prompt: 'A quay in cold blue light' }), call('set_shot_title', { code: 'S01', title: 'The cold quay' })];
  script.push({ blocks: colder }, { text: 'Colder now.', pauseMs: 100 });
  const turn = app.api('agentSend', { text: 'Make all night shots colder' });
  await describe(1, 'typed meanwhile');
  await card('The cold quay');
  await turn;
  await until('both are in the file', async () => (await descOnDisk(folder, 0)) === 'A quay in cold blue light' && (await descOnDisk(folder, 1)) === 'typed meanwhile');
  assert.deepEqual(refusals, []);
});

test('leaving the board, signing out and a crash in the middle of a turn lose nothing of it', async (t) => {
  const { app, folder, script, asked } = await boardWithAssistant(t);
  const work = (title: string) => [{ blocks: [call('set_shot_prompt', { code: 'S01', prompt: title })] }, { text: 'a long answer', pauseMs: 3000 }];
  const begin = async (text: string): Promise<void> => {
    const before = asked.length;
    // Nobody waits for the answer: the page that asked may be gone by then.
    await app.page.evaluate((words) => void (window as unknown as { api: { agentSend(wish: object): Promise<unknown> } }).api.agentSend({ text: words }).catch(() => undefined), text);
    await until('the assistant is in the middle of it', () => asked.length === before + 2);
  };
  /** A request that leads to another page takes its own page away, and with it the answer. */
  const leaving = async (member: 'openProject' | 'logout', ...args: unknown[]): Promise<void> => {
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
  await app.go('projects');
  assert.equal((await app.api('agentHistory')).isRunning, true);
  await app.api('agentStop');
  await until('the turn has ended', async () => !(await app.api('agentHistory')).isRunning);

  script.push(...work('two'));
  await begin('Rename it again');
  await app.kill();
  await app.restart();
  assert.equal(await descOnDisk(folder, 0), 'two');
  await signIn();
  assert.match(await said(), /Rename it \| HINWEIS.* \| Rename it again/);

  script.push(...work('three'));
  await begin('Once more');
  await leaving('logout');
  assert.equal(await said(), '');
  await signIn();
  assert.match(await said(), /Once more/);
  assert.equal(await descOnDisk(folder, 0), 'three');
});
