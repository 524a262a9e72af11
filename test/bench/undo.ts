/*
 * Measures how long the page is blocked while the board's history remembers a state, goes back and
 * goes forth. The first part makes a small edit in each of 15 rounds on 1,300 shots. The second
 * changes the title of every shot among 5,000 once, then swings between the two states. In both,
 * the state is pushed before the edit, since that is what undo returns to, and the board is
 * rendered before undo is timed, so that it starts from a board that shows the edit.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { boardHands } from '../support/hands.ts';
import { startApp } from '../support/startApp.ts';
import { figure, median } from './figures.ts';

const RUNS = 15;

/** How long one step back or forth keeps a board of 1,300 shots from answering. */
export async function undo(): Promise<void> {
  const project = mkdtempSync(join(tmpdir(), 'zemro-undo-'));
  writeFileSync(join(project, PROJECT_FILE), JSON.stringify(bigFilm({ shots: 1300 })));
  const app = await startApp({ user: true, project });
  await app.page.waitForSelector('.card');
  const times = await boardHands(app.page, async ({ doRedo, doUndo, openProject, pushHistory, render }, runs) => {
    const times = { remember: [] as number[], undo: [] as number[], redo: [] as number[] };
    const time = async (name: keyof typeof times, work: () => void) => {
      const begun = performance.now();
      work();
      times[name].push(performance.now() - begun);
      // The pause lies outside the measured time and lets work put off by one step finish before
      // the next is timed.
      await new Promise((resolve) => setTimeout(resolve, 500));
    };
    for (let run = 0; run < runs; run++) {
      await time('remember', () => pushHistory('Edit shot'));
      // Rounds 0 to 12 take one act each, 13 and 14 begin again with acts 0 and 1. Odd rounds
      // remove a shot and even ones rename it, so undo has to bring cards back as well as change
      // them.
      const { shots } = openProject().acts[run % 13]!.layers[0]!;
      if (run % 2) shots.splice(run, 1);
      else shots[run]!.title = `Take ${run}`;
      render();
      await time('undo', doUndo);
      await time('redo', doRedo);
    }
    return times;
  }, RUNS);
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
  for (const [name, list] of Object.entries(times)) figure(`${name}, 1,300 shots`, median(list));
  figure('the slowest of them all', Math.max(...Object.values(times).flat()));
  await undoAcrossAll();
}

/** The same where every card of 5,000 changes. */
async function undoAcrossAll(): Promise<void> {
  const project = mkdtempSync(join(tmpdir(), 'zemro-undo-'));
  writeFileSync(join(project, PROJECT_FILE), JSON.stringify(bigFilm({ shots: 5000 })));
  const app = await startApp({ user: true, project });
  await app.page.waitForFunction(() => document.querySelectorAll('.card').length === 5000);
  const times = await boardHands(app.page, async ({ doRedo, doUndo, openProject, pushHistory, render }, runs) => {
    const times: number[] = [];
    pushHistory('Replace');
    for (const { layers } of openProject().acts) {
      for (const { shots } of layers) for (const shot of shots) shot.title += ' again';
    }
    render();
    for (let run = 0; run < runs; run++) {
      await new Promise((resolve) => setTimeout(resolve, 3000));
      const begun = performance.now();
      // Six runs on a single history entry: undo at 0, 2 and 4, redo at 1, 3 and 5.
      (run % 2 ? doRedo : doUndo)();
      times.push(performance.now() - begun);
    }
    return times;
  }, 6);
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
  figure('undo or redo across 5,000 shots', median(times));
}
