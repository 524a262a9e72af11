import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { startApp } from '../support/startApp.ts';
import { figure, median } from './figures.ts';

const SHOTS = 1300;
const RUNS = 25;

/** The wall of a long film opens and scrolls: drawn, translated and laid out. */
export async function wall(): Promise<void> {
  const project = mkdtempSync(join(tmpdir(), 'zemro-wall-'));
  writeFileSync(join(project, PROJECT_FILE), JSON.stringify(bigFilm({ shots: SHOTS })));
  const app = await startApp({ user: true, project });
  const { page } = app;
  await page.setViewport({ width: 1440, height: 900 });
  await app.go('create');
  await page.waitForSelector('#sbbtn:not([hidden])');

  for (const size of ['LARGE', 'MEDIUM', 'SMALL']) {
    const { opening, row } = await page.evaluate(async (runs) => {
      const press = (selector: string): void => document.querySelector<HTMLElement>(selector)!.click();
      const timed = async (work: () => void): Promise<number> => {
        const begun = performance.now();
        work();
        // By now the page's observer has translated what was added.
        await Promise.resolve();
        void document.getElementById('sbview')!.scrollHeight;
        const took = performance.now() - begun;
        await new Promise((resolve) => setTimeout(resolve, 100));
        return took;
      };
      const times = { opening: [] as number[], row: [] as number[] };
      for (let run = 0; run < runs; run++) {
        times.opening.push(await timed(() => press('#sbbtn')));
        const area = document.getElementById('sb-scroll')!;
        const { height } = document.querySelector('#sb-inner .row:nth-child(2)')!.getBoundingClientRect();
        for (let step = 1; step <= 3; step++) {
          times.row.push(await timed(() => {
            area.scrollTop += 1000 + height;
            area.dispatchEvent(new Event('scroll'));
          }));
        }
        press('[data-click=closeStoryboard]');
      }
      return times;
    }, RUNS);
    figure(`opening the wall, ${size}`, median(opening));
    figure(`  slowest of ${RUNS}`, Math.max(...opening));
    figure('rows scrolled into view', median(row));
    figure(`  slowest of ${row.length}`, Math.max(...row));
    await page.evaluate(() => document.getElementById('sbbtn')!.click());
    await page.keyboard.press('-');
    await page.keyboard.press('Escape');
  }
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
}
