import type { Page } from 'puppeteer-core';

/** Answers the question on screen once it is there, and tells its words. */
export async function answer(page: Page, isYes: boolean): Promise<string> {
  const button = await page.waitForSelector(`.modal.small .modal-foot ${isYes ? '[data-click=answerQuestion]' : '[autofocus]'}`);
  const words = await page.$eval('.modal.small', (box) =>
    [...box.querySelectorAll('h2, .question')].map(({ textContent }) => textContent).join('\n'),
  );
  await button!.click();
  return words;
}
