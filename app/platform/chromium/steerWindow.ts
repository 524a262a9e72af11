import { messageOf } from '../../core/answers.ts';
import { HOST, ORIGIN } from '../../core/address.ts';
import type { OpenedWindow, StudioWindow, WindowHost } from '../window.ts';
import { speakDevTools, type DevTools } from './devTools.ts';
import { openInOwnProfile, type Line } from './launch.ts';
import { createPageLines } from './pageLine.ts';
import type { PageServer } from './pageServer.ts';

/** The new page has been looked at by then, and mostly nobody is in the middle of something. */
const TIDY_AFTER_MS = 3000;

const PAGE_ADDRESS = /^\/(splash|login|create|projects|settings|storyboard)\.html$/;

const COMES_BACK_MS = 10_000;

/**
 * Sends addresses to the user's browser. On a Mac whose browser is the program the window runs in, the system hands them
 * back to the window, which would send them out again without end: one that comes back is opened another way.
 */
export function sendingOut(system: NodeJS.Platform, out: (url: string) => void, another: (url: string) => void, now = Date.now) {
  const sent = new Map<string, number>();
  return (url: string): void => {
    const isBack = system === 'darwin' && now() - (sent.get(url) ?? -Infinity) < COMES_BACK_MS;
    sent.set(url, now());
    (isBack ? another : out)(url);
  };
}

export type Steering = { isVisible: boolean; executable: string };

/** Takes the wheel of a browser that has just been started. */
export async function steerWindow(line: Line, server: PageServer, { isVisible, executable }: Steering): Promise<OpenedWindow> {
  let host: WindowHost | undefined;
  let tellEnded: () => void;
  const ended = new Promise<void>((resolve) => (tellEnded = resolve));
  const session = speakDevTools(line, () => {
    server.close();
    tellEnded();
    host?.closed();
  });
  const browser = session();
  const { tab, id } = await firstTab(browser, session).catch((error: unknown) => {
    server.close();
    line.close();
    throw new Error(`The window could not be opened. ${messageOf(error)}`);
  });
  // Some systems keep a browser running whose last window was closed.
  browser.on('Target.targetDestroyed', ({ targetId }) => {
    if (targetId === id) host?.closed();
  });
  browser.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
    if (targetId === id) host?.pageGone({ reason: status, exitCode: errorCode });
  });
  const openOutside = sendingOut(process.platform, (url) => host?.openOutside(url), (url) => openInOwnProfile(executable, url));
  // The menu over a text field can look words up on the web: that is for the user's own browser.
  browser.on('Target.targetCreated', ({ targetInfo: { type, targetId, url } }) => {
    if (type !== 'page' || !/^(https?|chrome|edge):/.test(url)) return;
    browser.send('Target.closeTarget', { targetId }).catch(() => undefined);
    if (url.startsWith('http')) openOutside(url);
  });
  await Promise.all([
    // Where the desktop arranges windows itself, it stays as it is.
    isVisible && maximise(tab).catch(() => undefined),
    isVisible && firstPaint(tab).catch(() => undefined),
    ...(['Page.enable', 'Runtime.enable', 'Log.enable'] as const).map((domain) => tab.send(domain)),
    guardNavigation(tab, openOutside),
    browser.send('Browser.grantPermissions', { origin: ORIGIN, permissions: ['audioCapture', 'clipboardReadWrite', 'clipboardSanitizedWrite'] }),
    browser.send('Storage.setCookies', {
      cookies: [{ name: server.cookie, value: server.secret, domain: HOST, path: '/', httpOnly: true, sameSite: 'Strict' }],
    }),
  ]);
  const close = async (): Promise<void> => {
    await browser.send('Browser.close');
    // The pages' storage is still being written until the browser is gone.
    await ended;
  };
  return {
    lookAfter(given) {
      host = given;
      return { ...lookAfterTab(tab, server, given), destroy: close };
    },
    close,
  };
}

async function firstTab(browser: DevTools, session: (id: string) => DevTools): Promise<{ tab: DevTools; id: string }> {
  const found = new Promise<string>((resolve) => {
    browser.on('Target.targetCreated', ({ targetInfo }) => {
      if (targetInfo.type === 'page') resolve(targetInfo.targetId);
    });
  });
  await browser.send('Target.setDiscoverTargets', { discover: true });
  const id = await found;
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId: id, flatten: true });
  return { tab: session(sessionId), id };
}

/** Not a switch of the start: Chromium takes a size or that one, and the window needs a size to return to. */
async function maximise(tab: DevTools): Promise<void> {
  const { windowId } = await tab.send('Browser.getWindowForTarget');
  await tab.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'maximized' } });
}

/** Left within its first frames, the dark page before the first one would give way to white. A hidden window paints none. */
const firstPaint = (tab: DevTools): Promise<unknown> =>
  tab.send('Runtime.evaluate', {
    expression: `new Promise((done) => {
      const next = (frames) => frames ? requestAnimationFrame(() => next(frames - 1)) : done();
      next(4);
      setTimeout(done, 300);
    })`,
    awaitPromise: true,
  });

function lookAfterTab(tab: DevTools, server: PageServer, host: WindowHost): Omit<StudioWindow, 'destroy'> {
  /** Changes of page under way. */
  let leaving = 0;
  let asking = false;
  let pageIsReady = (): void => undefined;
  const lines = createPageLines({ host, pathOfDropped: (file) => pathOfDropped(tab, file), isAsking: () => asking });
  server.serve = (request) => host.serve(request);
  server.theme = () => host.theme();
  server.connected = lines.connect;

  tab.on('Page.javascriptDialogOpening', ({ type }) => {
    asking = type !== 'beforeunload';
    if (asking) return;
    // The window stays until the last save has settled; a change of page has seen to that before.
    tab.send('Page.handleJavaScriptDialog', { accept: leaving > 0 }).catch(() => undefined);
    if (!leaving) host.closeRequested();
  });
  tab.on('Page.javascriptDialogClosed', () => (asking = false));
  tab.on('Page.domContentEventFired', () => pageIsReady());
  tab.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const text = args.map(({ value, description }) => String(value ?? description ?? '')).join(' ');
    const from = stackTrace?.callFrames[0];
    host.consoleLine({ level: type, text, source: from?.url, line: from && from.lineNumber + 1 });
  });
  tab.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text, url, lineNumber } }) =>
    host.consoleLine({ level: 'error', text: exception?.description ?? text, source: url, line: lineNumber + 1 }),
  );
  tab.on('Log.entryAdded', ({ entry: { level, text, url, lineNumber } }) =>
    host.consoleLine({ level, text, source: url, line: lineNumber }),
  );

  async function leaveFor(navigate: () => Promise<unknown>): Promise<void> {
    leaving += 1;
    // A page that is left before it was there keeps nobody waiting.
    pageIsReady();
    try {
      const ready = new Promise<void>((resolve) => (pageIsReady = resolve));
      await navigate();
      await ready;
    } finally {
      leaving -= 1;
    }
    // Chromium asks before it closes a page only when somebody has touched it.
    await tab.send('Runtime.evaluate', { expression: '0', userGesture: true });
    // A mouse's back button, or Alt with an arrow, would lead to the page before, and so out of the
    // studio. Where the window isn't ready to forget it yet, the next change of page sees to that.
    await tab.send('Page.resetNavigationHistory').catch(() => undefined);
  }

  let tidying: NodeJS.Timeout | undefined;

  /** Chromium lets boards that were left pile up to a gigabyte; on the board itself the pause would be felt. */
  function tidyMemory(): void {
    tidying = setTimeout(() => void tab.send('HeapProfiler.collectGarbage').catch(() => undefined), TIDY_AFTER_MS).unref();
  }

  return {
    async load(page) {
      clearTimeout(tidying);
      await leaveFor(async () => {
        const { errorText } = await tab.send('Page.navigate', { url: `${ORIGIN}/${page}.html` });
        if (errorText) throw new Error(`The page ${page} could not be shown: ${errorText}`);
      });
      if (page !== 'storyboard') tidyMemory();
    },
    reload: () => leaveFor(() => tab.send('Page.reload')),
    page: lines.page,
    focus: () => void tab.send('Page.bringToFront').catch(() => undefined),
    clipboard: {
      write: async (text) => void (await onClipboard(tab, `writeText(${JSON.stringify(text)})`)),
      read: () => onClipboard(tab, 'readText()'),
    },
  };
}

/** The browser reaches the clipboard on every system, and lets only a page that has the keyboard do so. */
async function onClipboard(tab: DevTools, call: string): Promise<string> {
  await tab.send('Page.bringToFront');
  const expression = `navigator.clipboard.${call}`;
  const { result, exceptionDetails } = await tab.send('Runtime.evaluate', { expression, awaitPromise: true, userGesture: true, returnByValue: true });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return String(result.value ?? '');
}

/** The page holds the dropped file under a number; only the browser knows where it came from. */
async function pathOfDropped(tab: DevTools, file: number): Promise<string> {
  const { result } = await tab.send('Runtime.evaluate', { expression: `window.__droppedFile(${Number(file)})` });
  if (!result.objectId) return '';
  const { path } = await tab.send('DOM.getFileInfo', { objectId: result.objectId });
  await tab.send('Runtime.releaseObject', { objectId: result.objectId });
  return path;
}

/** Pages may only go to pages. Everything else stays out, and a web address opens in the browser. */
async function guardNavigation(tab: DevTools, openOutside: (url: string) => void): Promise<void> {
  tab.on('Fetch.requestPaused', ({ requestId, request }) => {
    const url = new URL(request.url);
    const isPage = url.origin === ORIGIN && PAGE_ADDRESS.test(url.pathname);
    const decided = isPage
      ? tab.send('Fetch.continueRequest', { requestId })
      : tab.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    // The page may have gone on meanwhile; then there is nothing left to decide.
    decided.catch(() => undefined);
    if (!isPage && /^https?:$/.test(url.protocol) && url.origin !== ORIGIN) openOutside(request.url);
  });
  await tab.send('Fetch.enable', { patterns: [{ resourceType: 'Document', urlPattern: '*' }] });
}
