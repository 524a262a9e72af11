/*
 * Opens the storyboard wall 25 times at each of three card sizes and scrolls it three steps after
 * an opening, which gives 75 scroll times a size. It works on a page that is already running and
 * goes from large to small by key, so the order of the sizes must match what the page shows at the
 * start.
 */
import type { App } from '../support/startApp.ts';
import { figure, median } from './figures.ts';

const RUNS = 25;

/** The wall opens and scrolls: drawn, translated and laid out. Each smaller size has more cards in sight. */
export async function wall({ page }: App): Promise<void> {
  for (const size of ['large', 'medium', 'small']) {
    const { opening, rows } = await page.evaluate(async (runs) => {
      const press = (selector: string): void => document.querySelector<HTMLElement>(selector)!.click();
      const timed = async (work: () => void): Promise<number> => {
        const begun = performance.now();
        work();
        // By now the page's observer has translated what was added.
        await Promise.resolve();
        // Asking for a rectangle makes the browser lay the page out at once, inside the measured
        // time.
        document.body.getBoundingClientRect();
        const took = performance.now() - begun;
        await new Promise((resolve) => setTimeout(resolve, 50));
        return took;
      };
      const times = { opening: [] as number[], rows: [] as number[] };
      for (let run = 0; run < runs; run += 1) {
        times.opening.push(await timed(() => press('#sbbtn')));
        const area = document.getElementById('sb-scroll')!;
        for (let step = 0; step < 3; step += 1) {
          times.rows.push(await timed(() => {
            area.scrollTop += 333;
            // The browser would send its own scroll event only with a later frame. Sent by hand,
            // it runs the handlers while the clock is going.
            area.dispatchEvent(new Event('scroll'));
          }));
        }
        press('[data-click=closeStoryboard]');
      }
      return times;
    }, RUNS);
    figure(`opening the wall, ${size} cards`, median(opening));
    figure('  the slowest', Math.max(...opening));
    figure('a row scrolled into view', median(rows));
    figure('  the slowest', Math.max(...rows));
    await page.click('#sbbtn');
    await page.keyboard.press('-');
    await page.keyboard.press('Escape');
  }
}
