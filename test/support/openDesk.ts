import type { TestContext } from 'node:test';
import { languageModels } from './languageModels.ts';
import { until } from './openBoard.ts';
import { startProviders } from './providers.ts';
import type { App, StartOptions } from './startApp.ts';

/** Stand-ins for all services, as options for the application to start with. */
export async function standIns(t: TestContext) {
  const [providers, models] = [await startProviders(t), await languageModels(t)];
  const options: StartOptions = { services: { ...providers.services, ...models.services }, pace: 0.01 };
  return { ...models, providers, options };
}

/** Goes to the create desk, and hands out what its user does there. */
export async function openDesk(app: App) {
  await app.go('create');
  const { page } = app;
  await page.waitForSelector('#keys .key');
  // Other letters take other room.
  await page.evaluate(() => document.fonts.ready.then(() => undefined));
  const reads = (selector: string, words: string): Promise<unknown> =>
    page.waitForFunction((selector, words) => document.querySelector(selector)?.textContent.includes(words), {}, selector, words);
  const hidden = (selector: string): Promise<void> =>
    until(`${selector} is gone`, () => page.$eval(selector, (element) => !element.checkVisibility()));
  return {
    page,
    reads,
    click: (selector: string) => page.locator(selector).click(),
    fill: (selector: string, text: string) => page.locator(selector).fill(text),
    notice: app.tells,
    title: (words: string) => reads('#sheet-title', words),
    idle: () => hidden('#work'),
    noSheet: () => hidden('#sheet'),
  };
}
