/*
 * Compares the app's start, up to the first content painted, with a bare browser's start up to an
 * empty page. The two alternate for seven rounds, and the app is closed before the bare browser
 * starts. The first start of the app is not counted, since each round begins with a restart.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import puppeteer from 'puppeteer-core';
import { findBrowser } from '../../app/platform/chromium/findBrowser.ts';
import { startApp } from '../support/startApp.ts';
import { compared, median } from './figures.ts';

const RUNS = 7;

/** From the start of the process to the splash page, beside a bare browser with an empty page. */
export async function startUp(): Promise<void> {
  const app = await startApp();
  const profile = mkdtempSync(join(tmpdir(), 'zemro-bare-'));
  const studio: number[] = [];
  const bare: number[] = [];
  // In turns, so that what else the machine does meanwhile slows both.
  for (let run = 0; run < RUNS; run++) {
    await app.restart();
    const shownAt = await app.page.evaluate(async () => {
      const paint = () => performance.getEntriesByName('first-contentful-paint')[0];
      while (!paint()) await new Promise((resolve) => requestAnimationFrame(resolve));
      // A paint time counts from the page's own origin. Adding that origin makes it a clock time,
      // which can be set against the start noted outside the page.
      return performance.timeOrigin + paint()!.startTime;
    });
    studio.push(shownAt - app.startedAt);
    await app.close();

    const begun = performance.now();
    // Chromium refuses to run as root with its sandbox on, so the switch is added for user id 0.
    // Windows has no getuid, hence the optional call.
    const browser = await puppeteer.launch({
      executablePath: findBrowser(process.platform, process.env),
      userDataDir: profile,
      pipe: true,
      args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
    });
    const [page] = await browser.pages();
    await page!.goto('about:blank');
    bare.push(performance.now() - begun);
    await browser.close();
  }
  await app.dispose();
  // A closing browser may hold its files a moment longer, so removal is tried again.
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  compared('start to splash page', median(studio), 'bare Chromium to an empty page', median(bare));
}
