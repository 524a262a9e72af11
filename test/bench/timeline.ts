/*
 * Drives the timeline in a browser page with made-up pointer and key events and reports what they
 * cost. The film of 300 prepared clips comes first: there the script's own share of a frame is
 * taken for trimming, dragging and zooming, then whole frames with a zoom and the wait until
 * playback shows. After that, boards of 1,300 and 5,000 shots are turned into clips by a click,
 * and the time between drawn frames is taken. The measuring runs inside the page, so the trip
 * between test and browser is in none of the times.
 */
import { rmSync } from 'node:fs';
import { boardShots } from '../../app/project/boardOrder.ts';
import { filmWithMedia } from '../support/editingDesk.ts';
import { startApp } from '../support/startApp.ts';
import { figure, median } from './figures.ts';

const CLIPS = 300;
const TRACKS = 6;
const RUNS = 40;

/** What the hand waits for when a whole long film is in sight, as it is when the timeline opens. */
async function wholeFilm(shots: number): Promise<void> {
  const project = await filmWithMedia(shots);
  const app = await startApp({ user: true, project });
  const { page } = app;
  await page.setViewport({ width: 1440, height: 900 });
  await page.waitForSelector('.card');
  // The board gets time to settle, so that its own loading isn't counted as part of the opening.
  await new Promise((resolve) => setTimeout(resolve, 4000));
  await page.locator('#app-header [data-click=openTimeline]').click();
  await page.waitForSelector('[data-click=tlTakeLayers], .tl-clip');
  const { opening, steps } = await page.evaluate(async (runs) => {
    // The timeout is set inside the animation frame and so fires after it, when the browser has
    // had its chance to draw. The value is the time at that moment.
    const frame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(() => setTimeout(() => resolve(performance.now()))));
    const first = (): Element | null => document.querySelector('[data-lane=v0] .tl-clip');
    const asked = performance.now();
    document.querySelector<HTMLElement>('[data-click=tlTakeLayers]')?.click();
    // The clips may take several frames to appear. One more frame is waited for below, so that the
    // opening includes the drawing of them.
    while (!first()) await frame();
    const opening = (await frame()) - asked;
    // Thirty frames pass unmeasured, so that work left over from the opening doesn't fall into the
    // first steps of the drag.
    for (let warm = 0; warm < 30; warm++) await frame();

    const target = first()!;
    const { left, top } = target.getBoundingClientRect();
    const point = (type: string, on: Element, clientX: number): boolean =>
      on.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, clientY: top + 10, button: 0 }));
    point('pointerdown', target, left);
    const steps: number[] = [];
    // A hand moves on in every frame.
    let begun = await frame();
    for (let run = 1; run <= runs; run++) {
      // The way grows by 3 pixels a step, from 11 at the first to 128 at the fortieth, so no two
      // moves are alike.
      point('pointermove', document.body, left + 8 + 3 * run);
      const drawn = await frame();
      // This is the distance from one drawn frame to the next, not script time alone. It can't
      // fall below the screen's own frame length, however little there is to do.
      steps.push(drawn - begun);
      begun = drawn;
    }
    point('pointerup', document.body, left);
    // The first two steps also carry the start of the drag. Of 40 steps, 38 count.
    return { opening, steps: steps.slice(2) };
  }, RUNS);
  figure(`a film of ${shots} shots, all of it in sight: opening`, opening);
  figure('  a step of dragging, drawn', median(steps));
  figure('  the longest', Math.max(...steps));
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
}

/** Three hundred clips on six tracks: how much of a frame the script takes while a hand works, and how soon the film plays. */
export async function timeline(): Promise<void> {
  const project = await filmWithMedia(CLIPS, (film) => {
    const shots = boardShots(film);
    const clip = { duration: 2, clipIn: 0, lockDur: false, speed: 1, remapKeyframes: [], opacityKeyframes: [], scale: 1, x: 0.5, y: 0.5 };
    // Even clips lie end to end on track 0, odd ones are spread over tracks 1 to 5. Clips 0 and 1
    // both start at 0, clips 2 and 3 at 2. For the odd ones i % 5 picks the track: clip 1 goes to
    // track 2, clip 3 to track 4, clip 5 to track 1.
    film.timeline.clips = shots.map(({ id }, i) => ({ ...clip, id: `c${i}`, shotId: id, track: i % 2 ? 1 + (i % (TRACKS - 1)) : 0, startTime: 2 * (i >> 1) }));
  });
  const app = await startApp({ user: true, project });
  const { page } = app;
  await page.setViewport({ width: 1440, height: 900 });
  await page.waitForSelector('.card');
  await page.locator('#app-header [data-click=openTimeline]').click();
  await page.locator('[data-click=tlTakeLayers]').click();
  await page.waitForSelector('.tl-clip');
  await new Promise((resolve) => setTimeout(resolve, 2000));

  const times = await page.evaluate(async (runs) => {
    const frame = (): Promise<unknown> => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const byId = (id: string): HTMLElement => document.getElementById(id)!;
    const point = (type: string, target: Element, clientX: number, clientY: number): boolean =>
      target.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, clientY, button: 0 }));
    /** What runs in a frame besides the browser's own work: the page's handlers and what they ask for the next frame. */
    async function script(work: () => void): Promise<number> {
      const ask = window.requestAnimationFrame;
      let taken = 0;
      // While the work runs, the callbacks it hands to requestAnimationFrame are wrapped, so that
      // their time is added when they run later. What such a callback asks for in its turn is no
      // longer wrapped and isn't counted.
      window.requestAnimationFrame = (callback) => ask((now) => {
        const begun = performance.now();
        callback(now);
        taken += performance.now() - begun;
      });
      const begun = performance.now();
      work();
      taken += performance.now() - begun;
      // The original comes back before the wait, so the frame asked for below isn't timed itself.
      // It was asked for after the wrapped callbacks and so ends after them, which makes the sum
      // complete when it is returned.
      window.requestAnimationFrame = ask;
      await frame();
      return taken;
    }
    async function dragging(target: Element): Promise<number[]> {
      const { left, right, top, bottom } = target.getBoundingClientRect();
      const [x, y] = [(left + right) / 2, (top + bottom) / 2];
      const taken: number[] = [];
      point('pointerdown', target, x, y);
      for (let run = 1; run <= runs; run++) taken.push(await script(() => point('pointermove', document.body, x + 4 + run, y)));
      point('pointerup', document.body, x + 4 + runs, y);
      await frame();
      // The first move also starts the drag, so it is left out.
      return taken.slice(1);
    }
    const first = (): Element => document.querySelector('[data-lane=v0] .tl-clip')!;
    const trimming = await dragging(first().querySelector('.tl-edge.end')!);
    const moving = await dragging(first());
    const zooming: number[] = [];
    const press = (key: string): boolean => document.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    // Four steps in, then four steps out. The 40 runs make five such rounds, and the zoom doesn't
    // drift to one end.
    for (let run = 0; run < runs; run++) zooming.push(await script(() => press(run % 8 < 4 ? '+' : '-')));
    const frames: number[] = [];
    for (let run = 0; run < runs; run++) {
      const begun = performance.now();
      press(run % 8 < 4 ? '+' : '-');
      await frame();
      // Here the browser's layout and drawing count too, unlike in the zooming above.
      frames.push(performance.now() - begun);
    }

    const starts: number[] = [];
    for (let run = 0; run < 9; run++) {
      press('ArrowRight');
      await new Promise((resolve) => setTimeout(resolve, 700));
      // Read only after the wait, when the step to the right has reached the clock. A change from
      // here on comes from playing.
      const { textContent } = byId('tl-clock');
      const begun = performance.now();
      press(' ');
      while (byId('tl-clock').textContent === textContent) await new Promise((resolve) => requestAnimationFrame(resolve));
      starts.push(performance.now() - begun);
      // The same key stops the film again, so the next round starts from rest.
      press(' ');
    }
    return { trimming, moving, zooming, frames, starts };
  }, RUNS);

  figure(`script in a frame of ${CLIPS} clips on ${TRACKS} tracks: trimming`, median(times.trimming));
  figure('  the longest', Math.max(...times.trimming));
  figure('  dragging', median(times.moving));
  figure('  the longest', Math.max(...times.moving));
  figure('  zooming', median(times.zooming));
  figure('  a whole frame with a zoom, drawn', median(times.frames));
  figure('from the key to the film that plays, one frame of it included', median(times.starts));
  await app.dispose();
  rmSync(project, { recursive: true, force: true });

  await wholeFilm(1300);
  await wholeFilm(5000);
}
