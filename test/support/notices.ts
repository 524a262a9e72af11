import type { Page } from 'puppeteer-core';

/** What the page has told and no test has waited for yet, oldest first. */
type Hearing = { unheard: string[] };

/** Runs in each new page: notices go after two seconds, and a busy machine may look later. */
export function hearNotices(): void {
  const unheard: string[] = [];
  Object.assign(window, { unheard });
  const hear = (nodes: Iterable<Node>): void => void unheard.push(...[...nodes].map(({ textContent }) => textContent ?? '').filter(Boolean));
  const follow = (nodes: Iterable<Node>): void => {
    for (const node of nodes) {
      if (!(node instanceof Element && node.matches('.toasts'))) continue;
      hear(node.childNodes);
      new MutationObserver((changes) => changes.forEach(({ addedNodes }) => hear(addedNodes))).observe(node, { childList: true, subtree: true });
    }
  };
  document.addEventListener('DOMContentLoaded', () => {
    follow(document.querySelectorAll('.toasts'));
    new MutationObserver((changes) => changes.forEach(({ addedNodes }) => follow(addedNodes))).observe(document.body, { childList: true });
  });
}

/** Waits until the page has told this, and answers the notice. Each is heard once: whoever waits for the same words again waits for another one. */
export async function tells(page: Page, words: string | RegExp): Promise<string> {
  const [source, flags] = typeof words === 'string' ? [words] : [words.source, words.flags];
  const heard = await page.waitForFunction(
    (source, flags) => {
      const { unheard = [] } = window as unknown as Partial<Hearing>;
      const place = unheard.findIndex((told) => (flags === undefined ? told.includes(source) : new RegExp(source, flags).test(told)));
      return place >= 0 && unheard.splice(place, 1)[0];
    },
    {}, source, flags,
  );
  return (await heard.jsonValue()) as string;
}
