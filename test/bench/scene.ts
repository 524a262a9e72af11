/*
 * Opens and closes the 3D scene editor many times over a long board, and prints the median opening
 * time and how much the page's script heap has grown. One opening is done beforehand and left out,
 * so what is loaded or built just once counts neither as time nor as growth. The timed loop runs
 * inside the page, between two readings of the heap.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { boardHands } from '../support/hands.ts';
import { startApp, type App } from '../support/startApp.ts';
import { figure, median } from './figures.ts';

const SHOTS = 1300;
const OPENINGS = 50;

async function memoryOf({ page }: App): Promise<number> {
  const session = await page.createCDPSession();
  // Garbage is collected first, so that the reading shows what is still held and not what merely
  // awaits collection.
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  // Bytes become units of 1,048,576: 52,428,800 bytes give 50.
  return usedSize / 2 ** 20;
}

/** Opens and closes the 3D scene again and again; a time ends when the scene is drawn. */
const openings = (app: App, times: number): Promise<number[]> =>
  boardHands(app.page, async ({ findOperation }, times) => {
    const taken: number[] = [];
    for (let opening = 0; opening < times; opening++) {
      const begun = performance.now();
      findOperation('openSceneEditor')!('shot00000');
      // The check repeats with no set delay, because a longer interval would be added to the
      // sample.
      while (!document.querySelector('.scene-overlay canvas')) await new Promise((resolve) => setTimeout(resolve));
      // The timer set within the animation frame fires after that frame's callbacks, when the
      // scene has had its chance to draw.
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      const card = document.querySelector<HTMLCanvasElement>('.scene-overlay canvas')!.getContext('webgl2')!;
      // WebGL calls may return before the drawing is done. Reading one pixel back waits for it, so
      // the sample includes the drawing itself.
      card.readPixels(0, 0, 1, 1, card.RGBA, card.UNSIGNED_BYTE, new Uint8Array(4));
      taken.push(performance.now() - begun);
      // Closing is not timed, but it must be awaited: a canvas left over would end the next wait
      // at once.
      await findOperation('closeSceneEditor')!();
    }
    return taken;
  }, times);

/** The 3D scene of a shot, over the board of a long film. */
export async function scene(): Promise<void> {
  const project = mkdtempSync(join(tmpdir(), 'zemro-scene-'));
  writeFileSync(join(project, PROJECT_FILE), JSON.stringify(bigFilm({ shots: SHOTS, history: 0 })));
  const app = await startApp({ user: true, project });
  await app.page.setViewport({ width: 1440, height: 900 });
  // All 1,300 cards must be there first, or building the board would run into the measurements.
  await app.page.waitForFunction((shots) => document.querySelectorAll('.card').length === shots, {}, SHOTS);
  // The editor comes once the board is at rest.
  await boardHands(app.page, async ({ findOperation }) => {
    findOperation('openSceneEditor')!('shot00000');
    while (!document.querySelector('.scene-overlay canvas')) await new Promise((resolve) => setTimeout(resolve, 50));
    await findOperation('closeSceneEditor')!();
  });
  const before = await memoryOf(app);
  const times = await openings(app, OPENINGS);
  figure('opening a 3D scene, drawn by the processor', median(times));
  figure(`memory more after ${OPENINGS} of them`, (await memoryOf(app)) - before, 'MB');
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
}
