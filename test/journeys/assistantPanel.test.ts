import assert from 'node:assert/strict';
import { test, type TestContext } from 'node:test';
import { openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';
import { strictModels } from '../support/strictModels.ts';

/** A board with the assistant's panel open, and services that say and make what the test scripts. */
async function openPanel(t: TestContext) {
  const [models, providers] = await Promise.all([strictModels(t), startProviders(t)]);
  const board = await openBoard(t, undefined, { services: { ...providers.services, ...models.services }, pace: 0 });
  const { app } = board;
  const { page } = app;
  await app.api('saveApiKey', 'claude-key');
  await app.api('saveProviderKey', 'atlas', 'a-key');
  await page.locator('[data-click=openAgent]').click();
  const rows = (): Promise<string[]> => page.$$eval('.agent-msg', (all) => all.map(({ textContent }) => textContent.replace(/\s+/g, ' ').trim()));
  return {
    ...board,
    ...models,
    providers,
    page,
    rows,
    says: (words: string) => until(`the panel says: ${words}`, async () => (await rows()).some((row) => row.includes(words))),
    async ask(text: string): Promise<void> {
      await page.locator('#agent-input:not(:read-only)').fill(text);
      await page.keyboard.press('Enter');
    },
  };
}

const call = (name: string, input: object) => ({ type: 'tool_use', name, input });

test('a question is answered, a wish is seen on the cards at once, and typing goes on meanwhile', async (t) => {
  const { app, page, script, ask, says, rows, describe, shown, folder, refusals } = await openPanel(t);
  script.push({ blocks: [call('project_status', {})] }, { text: 'Five shots have <b>no</b> still.' });
  await ask('How many shots have no still?');
  await says('Five shots have <b>no</b> still.');

  const [first, second] = [await shown(0), await shown(1)];
  script.push({ blocks: [call('set_shot_title', { code: first.code, prompt: 'Colder' })] }, { text: 'Done.', pauseMs: 150 });
  await ask('Make the first shot colder');
  await until('the card shows it', () => page.$eval(`[data-sid="${first.id}"]`, ({ textContent }) => textContent.includes('Colder')));
  assert.equal(await page.$eval('#agent-input', (field) => (field as HTMLTextAreaElement).readOnly), true);
  await describe(1, 'typed meanwhile');
  await says('Done.');
  await until('both are on disk', async () => {
    const [one, two] = (await readFilm(folder)).acts[0]!.layers[0]!.shots;
    return one!.title === 'Colder' && two!.id === second.id && two!.desc === 'typed meanwhile';
  });

  // Another page, in the middle of a turn: the conversation is there, and the turn can be stopped.
  script.push({ text: 'Never heard', pauseMs: 2000 });
  await ask('Think for long');
  await until('it thinks', async () => (await rows()).includes('🤔 thinking …'));
  await app.go('settings');
  await page.locator('[data-click=openAgent]').click();
  await says('🤔 thinking …');
  assert.ok((await rows()).includes('Make the first shot colder'));
  await page.locator('.agent-stop').click();
  await says('⏹ Gestoppt.');
  assert.deepEqual(refusals, []);
});
