import { execFileSync, fork, type ChildProcess } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import type { BuildSettings } from '../../app/buildSettings.ts';
import type { Services } from '../../app/core/services.ts';
import type { Api } from '../../app/src/js/common/api.ts';
import { hearNotices, tells } from './notices.ts';
import type { DialogCall, FromApp, Setting, ToApp } from './protocol.ts';

export type StartOptions = {
  /** An existing user-data folder; fresh without one. */
  userData?: string;
  /** An existing documents folder; fresh without one. */
  documents?: string;
  /** Addresses of stand-ins for outside services. */
  services?: Partial<Services>;
  /** The part of every wait for a service that is kept; 1 without it. */
  pace?: number;
  build?: Partial<BuildSettings>;
  /** Command-line switches. */
  args?: readonly string[];
  /** Shows what the studio shows to somebody who is there for the first time. */
  isFirstVisit?: boolean;
  /** Signs this user in, making the account when there is none; true: some administrator. */
  user?: true | { username: string; password: string };
  /** A project folder to link and open, which needs a signed-in user. */
  project?: string;
};

export type Dialogs = {
  /** What the next native dialogs answer, first one first; none left: dismissed. */
  answers: unknown[];
  /** What was asked so far. */
  asked: DialogCall[];
};

const DISMISSED: Readonly<Record<DialogCall['dialog'], unknown>> = {
  openFiles: [],
  openFolder: null,
  openFolders: [],
  saveFile: null,
  message: 0,
};

/** In place of an answer: the dialog waits until the studio dismisses it. */
export const NO_ANSWER = 'no answer';

/** Only a fault makes anybody wait this long, however busy the machine is. */
export const PATIENCE_MS = 180_000;

const PROGRAM = join(import.meta.dirname, '..', '..');
const BUILT = join(PROGRAM, 'dist', 'appUnderTest.js');

/** The application runs as built, so what is built must be what is written. */
function buildWhenStale(): void {
  const builtAt = statSync(BUILT, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  const isNewer = (folder: string): boolean =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).some(
      (name) => name.endsWith('.ts') && statSync(join(folder, name)).mtimeMs > builtAt,
    );
  if (['app', 'test/support'].some((folder) => isNewer(join(PROGRAM, folder)))) {
    execFileSync(process.execPath, ['scripts/build.mjs'], { cwd: PROGRAM });
  }
}

/** The studio's data always lies in a folder of its own name; another one is linked there. */
function userDataFolder(given: string | undefined, data: string): string {
  const path = resolve(given ?? join(data, 'ZEMRO'));
  if (basename(path) === 'ZEMRO') return path;
  mkdirSync(path, { recursive: true });
  mkdirSync(data, { recursive: true });
  symlinkSync(path, join(data, 'ZEMRO'), 'junction');
  return join(data, 'ZEMRO');
}

const OWNER = { username: 'Owner', password: 'long enough' };

/** Starts the whole application with folders of its own, as a person would, without a display. */
export async function startApp(options: StartOptions = {}) {
  buildWhenStale();
  const root = mkdtempSync(join(tmpdir(), 'zemro-app-'));
  const userData = userDataFolder(options.userData, join(root, 'data'));
  const documents = resolve(options.documents ?? join(root, 'documents'));
  for (const folder of [dirname(userData), documents]) mkdirSync(folder, { recursive: true });
  const setting: Setting = {
    appData: dirname(userData),
    documents,
    masterKey: keyOf(resolve(options.userData ?? userData)),
    services: options.services ?? {},
    pace: options.pace ?? 1,
    build: options.build ?? {},
    args: options.args ?? [],
  };
  const dialogs: Dialogs = { answers: [], asked: [] };
  const opened: string[] = [];
  let child: ChildProcess;
  let browser: Browser | undefined;
  let browserId: number | undefined;
  let page: Page | undefined;
  let output = '';
  let startedAt = 0;
  /** The start that the application asked for itself. */
  let restarting: Promise<void> | undefined;
  let unanswered: Extract<FromApp, { ask: number }> | undefined;
  /** Whether a question was answered as somebody does who stays. */
  let hasStayed = false;

  function hear(message: FromApp): void {
    if ('opened' in message) opened.push(message.opened);
    else if ('dismiss' in message) {
      if (unanswered) child.send({ ask: unanswered.ask, answer: DISMISSED[unanswered.call.dialog] } satisfies ToApp);
      unanswered = undefined;
    } else if ('ask' in message) {
      dialogs.asked.push(message.call);
      const answer = dialogs.answers.length ? dialogs.answers.shift() : DISMISSED[message.call.dialog];
      if (answer === NO_ANSWER) return void (unanswered = message);
      hasStayed ||= message.call.dialog === 'message' && answer === 0;
      child.send({ ask: message.ask, answer } satisfies ToApp);
    } else restarting = once(child, 'exit').then(start);
  }

  async function start(): Promise<void> {
    const portFile = join(userData, 'window', 'DevToolsActivePort');
    rmSync(portFile, { force: true });
    startedAt = Date.now();
    child = fork(BUILT, [JSON.stringify(setting)], {
      cwd: PROGRAM,
      // Not this process's own switches: the application runs as built.
      execArgv: [],
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    });
    for (const stream of [child.stdout!, child.stderr!]) stream.on('data', (text: Buffer) => (output += text.toString()));
    child.on('message', (message) => hear(message as FromApp));
    while (!existsSync(portFile) || !readFileSync(portFile, 'utf8').includes('\n')) {
      if (!isRunning()) throw new Error(`The application ended at its start:\n${output}`);
      await wait(20);
    }
    const [port, path] = readFileSync(portFile, 'utf8').split('\n');
    browser = await puppeteer.connect({ browserWSEndpoint: `ws://127.0.0.1:${port}${path}`, defaultViewport: null });
    const tab = await browser.waitForTarget((target) => String(target.type()) === 'page');
    page = (await tab.page())!;
    page.setDefaultTimeout(PATIENCE_MS);
    // Pages draw themselves anew at any time: what is to be hit must be there, and stand still.
    page.click = (selector, options) => page!.locator(selector).click(options);
    page.hover = (selector) => page!.locator(selector).hover();
    const line = await browser.target().createCDPSession();
    const { processInfo } = await line.send('SystemInfo.getProcessInfo');
    browserId = processInfo.find(({ type }) => type === 'browser')?.id;
    // The compiler of the tests names inner functions with this helper, which pages lack.
    const named = 'window.__name = (value) => value;';
    // What stands there before the first page can store nothing.
    const seen = options.isFirstVisit ? '' : "if (location.protocol !== 'data:') localStorage.setItem('zemro-tour-seen', '1');";
    await Promise.all([page.evaluateOnNewDocument(named + seen), page.evaluateOnNewDocument(hearNotices), page.evaluateOnNewDocument(stayOnSplash)]);
    child.send({ isWatching: true } satisfies ToApp);
    await page.waitForFunction(() => 'api' in window && document.readyState === 'complete');
  }

  const isRunning = (): boolean => child.exitCode === null && child.signalCode === null;

  async function ended(): Promise<void> {
    if (isRunning()) await once(child, 'exit');
    await browser?.disconnect().catch(() => undefined);
  }

  const app = {
    userData,
    documents,
    dialogs,
    /** Addresses and folders handed to the operating system. */
    opened,
    services: setting.services,
    /** The window's page; it stays the same while pages change in it. */
    get page(): Page {
      return page!;
    },
    /** When the process was last started, in milliseconds since 1970. */
    get startedAt(): number {
      return startedAt;
    },
    /** Everything the application has printed. */
    get output(): string {
      return output;
    },
    /** A bridge call as a page makes it. */
    api: <M extends keyof Api>(member: M, ...args: Parameters<Api[M]>): Promise<Awaited<ReturnType<Api[M]>>> =>
      page!.evaluate(
        (name, values) => (window as unknown as { api: Record<string, (...args: unknown[]) => unknown> }).api[name]!(...values),
        member,
        args as unknown[],
      ) as Promise<Awaited<ReturnType<Api[M]>>>,
    /** Waits until a notice says this. */
    tells: (words: string | RegExp): Promise<string> => tells(page!, words),
    /** Goes to a page as pages do, and waits until it is there. */
    async go(name: string): Promise<void> {
      await Promise.all([
        page!.waitForNavigation({ waitUntil: 'load' }),
        page!.evaluate((target) => void (window as unknown as { api: Api }).api.navigate(target), name),
      ]);
    },
    /** Closes the window as its user does; answers false when the user was asked and stayed. */
    async close(): Promise<boolean> {
      hasStayed = false;
      await page!.close({ runBeforeUnload: true });
      while (isRunning() && !hasStayed) await wait(20);
      if (hasStayed) {
        // By its next answer the application has heard this one, and may be closed again.
        await app.api('getAppVersion');
        return false;
      }
      await ended();
      return true;
    },
    /** Waits until the application has started again by itself. */
    async startsAnew(): Promise<void> {
      while (!restarting) await wait(20);
      await restarting;
    },
    /** Ends the process as a power cut does. */
    async kill(): Promise<void> {
      child.kill('SIGKILL');
      // Left to itself the browser would go a little later, and write its profile until then.
      if (browserId) process.kill(browserId, 'SIGKILL');
      await ended();
    },
    /** Starts again with the same folders, after the application has ended or been closed. */
    async restart(): Promise<void> {
      if (isRunning()) await app.close();
      await start();
    },
    /** Ends the application whatever its state, and removes the folders made for it. */
    async dispose(): Promise<void> {
      await restarting;
      if (isRunning()) await app.kill();
      // The browser still writes its profile while it ends.
      for (let left = 50; existsSync(root); left -= 1) {
        try {
          rmSync(root, { recursive: true, force: true });
        } catch (error) {
          if (!left) throw error;
          await wait(50);
        }
      }
    },
  };

  try {
    await start();
    if (options.user) await signIn(options.user === true ? OWNER : options.user);
    if (options.project) await openProject(options.project);
  } catch (error) {
    await app.dispose();
    throw error;
  }
  return app;

  async function signIn({ username, password }: { username: string; password: string }): Promise<void> {
    const answer = (await app.api('isFirstRun'))
      ? await app.api('setupAdmin', username, password, '')
      : await app.api('login', username, password);
    if (!answer.ok) throw new Error(answer.error);
    await app.go('projects');
  }

  async function openProject(folder: string): Promise<void> {
    const link = await app.api('linkExistingFolder', folder);
    if (!link.ok) throw new Error(link.error);
    await Promise.all([
      page!.waitForNavigation({ waitUntil: 'load' }),
      page!.evaluate((id) => void (window as unknown as { api: Api }).api.openProject(id), link.id),
    ]);
  }
}

export type App = Awaited<ReturnType<typeof startApp>>;

/** Runs in each new page. The first one would go on by itself after a while: on a busy machine, in the middle of what a test does there. */
function stayOnSplash(): void {
  if (location.pathname !== '/splash.html') return;
  const later = setTimeout;
  Object.assign(window, { setTimeout: (work: () => void, ms = 0) => (ms < 1000 ? later(work, ms) : 0) });
}

/** The machine's key store: the same folder finds its key again, also in another process. */
const keyOf = (userData: string): string => createHash('sha256').update(userData).digest('hex');
