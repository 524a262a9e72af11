import type { Page } from 'puppeteer-core';
import type * as hands from './boardHands.ts';

type Hands = typeof hands;

/** Works on the board with its own modules, inside the page. */
export const boardHands = <Given, Answer>(
  page: Page,
  work: (hands: Hands, given: Given) => Answer,
  given?: Given,
): Promise<Awaited<Answer>> =>
  page.evaluate(
    `(async () => (${work.toString()})(await import('/js/boardHands.js'), ${JSON.stringify(given)}))()`,
  ) as Promise<Awaited<Answer>>;
