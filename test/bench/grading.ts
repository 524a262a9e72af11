/*
 * Measures the grading panel in two ways: the spacing of frames while the exposure slider moves,
 * and the time the app takes to answer a LUT preview. Both use the first shot of a long film, the
 * one given a real picture. The slider loop runs inside the page and returns its frame times
 * together, while the LUT previews are asked for from the test process one after another.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { boardHands } from '../support/hands.ts';
import { startApp } from '../support/startApp.ts';
import { figure, median } from './figures.ts';

const STEPS = 120;

/** A slider is dragged over a still of 1080 lines that has every other effect, and a LUT is looked at. */
export async function grading(): Promise<void> {
  const project = mkdtempSync(join(tmpdir(), 'zemro-grading-'));
  const noise = { type: 'gaussian', mean: 120, sigma: 40 } as const;
  const still = sharp({ create: { width: 1920, height: 1080, channels: 3, background: '#000', noise } }).blur(2);
  await still.jpeg().toFile(join(project, 'still.jpg'));
  const film = bigFilm({ shots: 1300 });
  const shot = film.acts[0]!.layers[0]!.shots[0]!;
  shot.src = 'still.jpg';
  writeFileSync(join(project, PROJECT_FILE), JSON.stringify(film));
  const app = await startApp({ user: true, project });
  const { page } = app;
  await page.setViewport({ width: 1440, height: 900 });
  await page.waitForSelector('.card');
  await boardHands(page, ({ findOperation }, id) => findOperation('openGradingPanel')!(id), shot.id);
  // naturalWidth stays 0 until the picture has loaded, so no frame is measured over an empty
  // panel.
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('.graded-still > img')?.naturalWidth);

  const frames = await page.evaluate(async (steps) => {
    const control = (name: string) => document.querySelector<HTMLInputElement>(`.grading [name=${name}]`)!;
    const change = () => control('exposure').dispatchEvent(new Event('input', { bubbles: true }));
    // Setting a value from a script fires no event. The single input event after this loop is what
    // tells the panel about all these controls.
    for (const name of ['contrast', 'saturation', 'temperature', 'tint', 'grain', 'vignette', 'dirt']) control(name).value = '40';
    control('vhs').checked = true;
    change();
    const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
    // Ten frames pass uncounted, so that the first drawing with all effects on does not enter the
    // figures.
    for (let warm = 0; warm < 10; warm++) await frame();
    const frames: number[] = [];
    let last = await frame();
    for (let step = 0; step < steps; step++) {
      // Exposure climbs from -50 to 49 and starts again at step 100, so it differs from the step
      // before and each frame has a change to show.
      control('exposure').value = String((step % 100) - 50);
      change();
      // This is the frame's own timestamp, so a sample is the distance between two frames, not the
      // cost of the handler. A screen at 60 Hz gives about 16.7 ms even when little is done.
      const now = await frame();
      frames.push(now - last);
      last = now;
    }
    return frames;
  }, STEPS);
  figure('a frame while a slider moves', median(frames));
  figure('  slowest of them', Math.max(...frames));

  const looks: number[] = [];
  // Each LUT is asked for once, without a warm-up. Of the four times, median returns the third
  // smallest.
  for (const lut of ['warm.cube', 'cold.cube', 'noir.cube', 'vintage.cube']) {
    const begun = performance.now();
    const seen = await app.api('previewLUT', { shotId: shot.id, lut });
    if (!seen.ok) throw new Error(seen.error);
    looks.push(performance.now() - begun);
  }
  figure('the still through a LUT', median(looks));
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
}
