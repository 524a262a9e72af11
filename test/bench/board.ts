/*
 * Measures the board with 1,300 shots: first redraws, compared with the bare cost of the same
 * markup, then the frames of a long scroll in each view. A temporary project with a picture for
 * every shot is opened in the app, and both parts wait until all thumbnails have loaded, so that
 * loading doesn't mix with what is timed. The measuring runs inside the page and hands back plain
 * numbers.
 */
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import sharp from 'sharp';
import { boardShots } from '../../app/project/boardOrder.ts';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { boardHands } from '../support/hands.ts';
import { startApp, type App } from '../support/startApp.ts';
import { compared, figure, median } from './figures.ts';

const SHOTS = 1300;
const RUNS = 15;
const VIEWS = ['grid', 'center', 'tree', 'timeline'];

/**
 * Writes the project and copies one JPEG to the path of every shot, which spares making 1,300
 * pictures. The caller has to remove the folder.
 */
export async function filmWithStills(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'zemro-board-'));
  const film = bigFilm({ shots: SHOTS });
  writeFileSync(join(folder, PROJECT_FILE), JSON.stringify(film));
  // Noise gives the JPEG some detail to decode; a plain area would shrink to almost nothing.
  const noise = { type: 'gaussian', mean: 120, sigma: 40 } as const;
  const still = join(folder, 'still.jpg');
  await sharp({ create: { width: 640, height: 360, channels: 3, background: '#000', noise } }).blur(2).jpeg().toFile(still);
  for (const { src } of boardShots(film)) {
    mkdirSync(dirname(join(folder, src)), { recursive: true });
    cpSync(still, join(folder, src));
  }
  return folder;
}

/** How long single frames take while somebody flicks through the whole board. */
async function scrolling(app: App): Promise<number[]> {
  const { page } = app;
  const session = await page.createCDPSession();
  // What the redraws left behind would be cleared away while the board scrolls.
  await session.send('HeapProfiler.collectGarbage');
  await page.evaluate(() => void (document.getElementById('app')!.scrollTop = 0));
  // The change of view and the jump to the top have frames of their own, which are no scrolling.
  await wait(1000);
  await page.evaluate(() => {
    const frames: number[] = [];
    // The list hangs on `window` so that a later call into the page can fetch it. Its removal is
    // also what ends the loop of frames.
    Object.assign(window, { frames });
    let last = performance.now();
    const next = (now: number): void => {
      frames.push(now - last);
      last = now;
      if (Object.hasOwn(window, 'frames')) requestAnimationFrame(next);
    };
    requestAnimationFrame(next);
  });
  // 9,000 pixels at 3,000 a second make a scroll of three seconds. The answer comes once the
  // gesture is over, so the frames are collected only then.
  await session.send('Input.synthesizeScrollGesture', { x: 700, y: 500, yDistance: -9000, speed: 3000, gestureSourceType: 'mouse' });
  return page.evaluate(() => {
    const { frames } = window as unknown as { frames: number[] };
    delete (window as { frames?: unknown }).frames;
    // The first entry counts from `performance.now()` and not from a frame, so the start is left
    // out.
    return frames.slice(2);
  });
}

/** The board of a long film with a thumbnail on every card. */
export async function board(): Promise<void> {
  const project = await filmWithStills();
  const app = await startApp({ user: true, project });
  await app.page.setViewport({ width: 1440, height: 900 });
  // `naturalWidth` is 0 until a picture has loaded. The count must match exactly, so no second set
  // of cards may be in the document.
  const waitForThumbnails = () =>
    app.page.waitForFunction(
      (shots) => [...document.querySelectorAll<HTMLImageElement>('.card img')].filter((still) => still.naturalWidth).length === shots,
      { timeout: 300_000, polling: 500 },
      SHOTS,
    );
  await waitForThumbnails();

  const times = await boardHands(app.page, async ({ bumpCacheVer, patchCard, render }, runs) => {
    const root = document.getElementById('app')!;
    const plain = document.createElement('main');
    plain.className = root.className;
    const times = { redraw: [] as number[], plain: [] as number[], unchanged: [] as number[], card: [] as number[] };
    // Times only the work itself. The pause after it lets the browser finish what the work set
    // off, so that it doesn't burden the next measurement.
    const time = async (name: keyof typeof times, work: () => void) => {
      const begun = performance.now();
      work();
      times[name].push(performance.now() - begun);
      await new Promise((resolve) => setTimeout(resolve, 100));
    };
    const ids = [...root.querySelectorAll<HTMLElement>('.card')].map((card) => card.dataset.sid!);
    for (let run = 0; run < runs; run++) {
      // Without this the first `render` would find nothing new. The second one follows with no
      // change between, which is just what `unchanged` is to measure.
      bumpCacheVer();
      await time('redraw', render);
      await time('unchanged', render);
      await time('card', () => {
        // Steps of 97 spread the runs over the board: cards 0, 97, 194 and so on, and in the
        // fifteenth run 1358 % 1300 = 58.
        patchCard(ids[(run * 97) % ids.length]!);
        // Reading the height forces the layout, which the browser would otherwise put off until
        // after the clock has stopped.
        void root.scrollHeight;
      });
      const markup = root.innerHTML;
      root.after(plain);
      // Filled once beforehand, so that the timed assignment has to clear away old cards too, as a
      // redraw does.
      plain.innerHTML = markup;
      await time('plain', () => (plain.innerHTML = markup));
      plain.remove();
    }
    return times;
  }, RUNS);
  compared('redraw of every card', median(times.redraw), 'the same markup taken in as plain text', median(times.plain));
  figure('redraw without a change', median(times.unchanged));
  figure('one changed card, laid out', median(times.card));

  // The redraws above have asked for all thumbnails anew.
  await waitForThumbnails();
  for (const view of VIEWS) {
    await boardHands(app.page, ({ setView }, view) => setView(view), view);
    const frames = await scrolling(app);
    figure(`slowest frame while scrolling, ${view}`, Math.max(...frames));
    // At 60 frames a second one missed frame makes a gap of 33.3 ms. The limit of 34 lets that
    // pass and counts only longer ones, such as 50.
    figure('  frames over 33 ms', frames.filter((frame) => frame > 34).length, `of ${frames.length}`);
  }
  // The app ends first, since it still works in the folder that is removed next.
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
}
