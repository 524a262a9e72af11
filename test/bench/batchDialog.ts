/*
 * Measures how long the batch dialog takes to respond to a choice, for a film of 1,000 shots and
 * one of 5,000. Each size gets a project folder and an app of its own, and the clock runs inside
 * the page, so the way between test and browser isn't counted.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { boardShots } from '../../app/project/boardOrder.ts';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { boardHands } from '../support/hands.ts';
import { startApp } from '../support/startApp.ts';
import { figure, median } from './figures.ts';

const RUNS = 15;

async function choosing(count: number): Promise<number> {
  const project = mkdtempSync(join(tmpdir(), 'zemro-batch-'));
  const film = bigFilm({ shots: count, history: 0 });
  // This must come before the film is written, as the app gets it from the file.
  for (const shot of boardShots(film)) shot.src = '';
  writeFileSync(join(project, PROJECT_FILE), JSON.stringify(film));
  const app = await startApp({ user: true, project });
  await app.api('saveProviderKey', 'atlas', 'a-key');
  await app.page.waitForSelector('.card');
  await boardHands(app.page, ({ findOperation }) => void findOperation('openBatchImageGen')!());
  await app.page.waitForSelector('#bg-orders');
  const times = await boardHands(app.page, ({ findOperation }, runs) => {
    const choose = findOperation('showBatchOrders')!;
    return Array.from({ length: runs }, () => {
      // Only what the operation does before it returns is timed, not what the browser lays out or
      // paints later.
      const begun = performance.now();
      choose();
      return performance.now() - begun;
    });
  }, RUNS);
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
  return median(times);
}

/** What choosing another model costs in the dialog for all missing stills. */
export async function batchDialog(): Promise<void> {
  // One after the other, so that the two apps don't slow each other down. With five times the
  // shots, a ratio near 5 means that the cost grows with the film, one near 1 that it doesn't.
  const [few, many] = [await choosing(1000), await choosing(5000)];
  figure('another model for 1,000 missing stills', few);
  figure('another model for 5,000 missing stills', many);
  figure('  ratio', many / few, '×');
}
