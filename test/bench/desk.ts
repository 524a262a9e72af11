/*
 * Times how long the create desk is blocked by a key press in a long film. The keys are dispatched
 * inside the page, so no round trip to the test process enters the samples, which come back
 * together for the median and the maximum.
 */
import { rmSync } from 'node:fs';
import { startApp, type App } from '../support/startApp.ts';
import { filmWithStills } from './board.ts';
import { figure, median } from './figures.ts';
import { wall } from './wall.ts';

const RUNS = 40;

/** How long a key keeps the desk from answering, until what it changed is translated and laid out. */
const timesOf = (app: App, keys: readonly string[]): Promise<number[]> =>
  app.page.evaluate(
    async (keys, runs) => {
      const times: number[] = [];
      for (let run = 0; run < runs; run += 1) {
        const begun = performance.now();
        document.body.dispatchEvent(new KeyboardEvent('keydown', { key: keys[run % keys.length], bubbles: true, cancelable: true }));
        // Promise callbacks queued by the key handlers get their turn here; the measuring call
        // below then forces the layout of what they changed into the same sample.
        await Promise.resolve();
        document.body.getBoundingClientRect();
        times.push(performance.now() - begun);
        // The pause lies outside the sample and lets late timers and painting finish before the
        // next key.
        await new Promise((resolve) => setTimeout(resolve, 50));
      }
      return times;
    },
    keys,
    RUNS,
  );

/** The create desk with a film of 1,300 shots. */
export async function desk(): Promise<void> {
  const project = await filmWithStills();
  const app = await startApp({ user: true, project });
  await app.go('create');
  await app.page.waitForFunction(() => document.querySelector('.toasts')?.textContent === 'Thumbnails ready.', { timeout: 0 });
  for (const [name, keys] of Object.entries({ 'the next shot': ['ArrowRight'], 'from end to end': ['End', 'Home'] })) {
    const times = await timesOf(app, keys);
    figure(`${name}, 1,300 shots`, median(times));
    figure('  the slowest', Math.max(...times));
  }
  await wall(app);
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
}
