import assert from 'node:assert/strict';
import { mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { PROJECT_FILE, type Project, type Shot } from '../../app/project/records.ts';
import { bigFilm } from './bigFilm.ts';
import { boardHands } from './hands.ts';
import { PATIENCE_MS, startApp, type App, type StartOptions } from './startApp.ts';

const mainLine = ({ acts }: Pick<Project, 'acts'>): Shot[] => acts[0]!.layers[0]!.shots;

export async function readFilm(folder: string): Promise<Project> {
  return JSON.parse(await readFile(join(folder, PROJECT_FILE), 'utf8')) as Project;
}

export const descOnDisk = async (folder: string, index: number): Promise<string> =>
  mainLine(await readFilm(folder))[index]!.desc;

export async function until(what: string, holds: () => boolean | Promise<boolean>): Promise<void> {
  for (const end = Date.now() + PATIENCE_MS; !(await holds()); await wait(50)) {
    if (Date.now() > end) assert.fail(`never happened: ${what}`);
  }
}

/** The page shows at once that something is to stop; the studio hears of it a moment later. */
export const hearsStop = (app: App): Promise<void> =>
  until('the studio has heard Stop', async () => (await app.api('jobsNow')).some(({ isStopping }) => isStopping));

/** Another program works on a film's file: whole, and beside what the studio writes in that moment. */
export async function writeOutside(folder: string, change: (shots: Shot[], film: Project) => void): Promise<void> {
  const [path, draft] = [join(folder, PROJECT_FILE), join(folder, '.from-outside')];
  for (let before = ''; before !== (await readFile(path, 'utf8')); ) {
    before = await readFile(path, 'utf8');
    const film = JSON.parse(before) as Project;
    change(mainLine(film), film);
    await writeFile(draft, JSON.stringify(film));
  }
  await rename(draft, path);
}

/**
 * The application with a small film open on the board; both are gone when the test ends. The film
 * can be prepared, with its files.
 */
export async function openBoard(
  t: TestContext,
  prepare?: (shots: Shot[], folder: string) => Promise<void>,
  options: StartOptions = {},
) {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-film-'));
  const film = bigFilm({ shots: 5, history: 0 });
  await prepare?.(mainLine(film), folder);
  await writeFile(join(folder, PROJECT_FILE), JSON.stringify(film));
  const app = await startApp({ user: true, project: folder, ...options });
  t.after(async () => {
    await app.dispose();
    await rm(folder, { recursive: true, force: true });
  });
  await app.page.waitForSelector('.card');
  // Other letters take other room.
  await app.page.evaluate(() => document.fonts.ready.then(() => undefined));
  return {
    app,
    folder,
    /** A shot of the main line as the board holds it. */
    shown: (index: number): Promise<Shot> =>
      boardHands(app.page, ({ openProject }, index) => openProject().acts[0]!.layers[0]!.shots[index]!, index),
    /** Describes a shot the way every edit on the board is made. */
    describe: (index: number, desc: string): Promise<void> =>
      boardHands(
        app.page,
        ({ openProject, pushHistory, render, save }, { index, desc }) => {
          pushHistory('Edit shot');
          openProject().acts[0]!.layers[0]!.shots[index]!.desc = desc;
          render();
          void save();
        },
        { index, desc },
      ),
    /** Runs an operation as a control of the page does. */
    press: (operation: string): Promise<void> =>
      app.page.evaluate((name) => {
        const control = document.createElement('button');
        control.dataset.click = name;
        document.body.append(control);
        control.click();
        control.remove();
      }, operation),
    notices: (): Promise<string> => app.page.evaluate(() => document.querySelector('.toasts')?.textContent ?? ''),
    /** Another program works on the film's file. */
    writeOutside: (change: (shots: Shot[], film: Project) => void): Promise<void> => writeOutside(folder, change),
  };
}
