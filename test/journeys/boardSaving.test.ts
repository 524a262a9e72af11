import assert from 'node:assert/strict';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { PROJECT_FILE, type Project, type Shot } from '../../app/project/records.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { boardHands } from '../support/hands.ts';
import { startApp, type App } from '../support/startApp.ts';

/** The application with a small film open on the board. */
async function openFilm(t: TestContext) {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-film-'));
  const path = join(folder, PROJECT_FILE);
  await writeFile(path, JSON.stringify(bigFilm({ shots: 5, history: 0 })));
  const app = await startApp({ user: true, project: folder });
  t.after(async () => {
    await app.dispose();
    await rm(folder, { recursive: true, force: true });
  });
  const onDisk = async (): Promise<Project> => JSON.parse(await readFile(path, 'utf8')) as Project;
  return {
    app,
    folder,
    shotOnDisk: async (index: number): Promise<Shot> => (await onDisk()).acts[0]!.layers[0]!.shots[index]!,
    /** Somebody else works on the film's file. */
    async writeOutside(change: (project: Project) => void): Promise<void> {
      const project = await onDisk();
      change(project);
      await writeFile(path, JSON.stringify(project));
    },
  };
}

/** Writes a shot's description the way every edit on the board does. */
const type = (app: App, index: number, desc: string) =>
  boardHands(
    app.page,
    ({ openProject, pushHistory, render, save }, [index, desc]) => {
      pushHistory('Edit shot');
      openProject().acts[0]!.layers[0]!.shots[index]!.desc = desc;
      render();
      void save();
    },
    [index, desc] as const,
  );

const shownShot = (app: App, index: number): Promise<Shot> =>
  boardHands(app.page, ({ openProject }, index) => openProject().acts[0]!.layers[0]!.shots[index]!, index);

async function until(what: string, holds: () => Promise<boolean>): Promise<void> {
  for (let tries = 0; !(await holds()); tries++) {
    if (tries > 100) assert.fail(`never happened: ${what}`);
    await wait(50);
  }
}

const notices = (app: App): Promise<string> =>
  app.page.evaluate(() => document.querySelector('.toasts')?.textContent ?? '');

test('what others write into the film and what is typed on the board come together', async (t) => {
  const { app, shotOnDisk, writeOutside } = await openFilm(t);
  await type(app, 0, 'typed');
  await until('the typed words are saved', async () => (await shotOnDisk(0)).desc === 'typed');

  await writeOutside(({ acts }) => (acts[0]!.layers[0]!.shots[1]!.src = 'ai-generated/paid.jpg'));
  await type(app, 1, 'typed too');
  await until('both are in the file', async () => (await shotOnDisk(1)).desc === 'typed too');
  assert.equal((await shotOnDisk(1)).src, 'ai-generated/paid.jpg');
  assert.equal((await shownShot(app, 1)).src, 'ai-generated/paid.jpg');

  // A film that has not changed leaves the board and its steps back alone.
  await type(app, 2, 'to be undone');
  await boardHands(app.page, ({ flushPendingSave }) => flushPendingSave());
  await boardHands(app.page, ({ reloadProjectFromDisk }) => reloadProjectFromDisk(true));
  await boardHands(app.page, ({ doUndo }) => doUndo());
  assert.notEqual((await shownShot(app, 2)).desc, 'to be undone');
});

test('what waits for a batch survives a crash of the page', async (t) => {
  const { app, shotOnDisk } = await openFilm(t);
  await boardHands(app.page, ({ board }) => void (board.batchInFlight = true));
  await type(app, 0, 'typed during a batch');
  await wait(600);
  assert.notEqual((await shotOnDisk(0)).desc, 'typed during a batch');
  assert.deepEqual(await boardHands(app.page, ({ flushPendingSave }) => flushPendingSave()), {
    ok: false,
    error: 'Generation is still running. Wait for it to finish or stop it before leaving.',
  });
  const devTools = await app.page.createCDPSession();
  devTools.send('Page.crash').catch(() => undefined);
  await until('the words are in the file', async () => (await shotOnDisk(0)).desc === 'typed during a batch');
  assert.match(await notices(app), /back on the board/);
});

test('a film that cannot be saved keeps the user on the board until it can', async (t) => {
  const { app, folder, shotOnDisk } = await openFilm(t);
  const lock = join(folder, '.zemro-lock');
  const own = await readFile(lock);
  await writeFile(lock, JSON.stringify({ pid: 1, ts: new Date().toISOString(), host: 'another machine' }));
  await type(app, 0, 'typed in vain');
  await until('the failure is told', async () => (await notices(app)).includes('SAVE ERROR'));
  await boardHands(app.page, ({ goProjects }) => goProjects());
  assert.match(app.page.url(), /storyboard/);
  assert.equal(await app.close(), false, 'asked, the user stays');

  await writeFile(lock, own);
  await type(app, 1, 'typed at the last moment');
  assert.equal(await app.close(), true);
  assert.deepEqual([(await shotOnDisk(0)).desc, (await shotOnDisk(1)).desc], ['typed in vain', 'typed at the last moment']);
});
