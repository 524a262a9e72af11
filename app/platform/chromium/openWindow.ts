import { join } from 'node:path';
import puppeteer, { type Browser, type CDPSession } from 'puppeteer-core';
import type { WebSocket } from 'ws';
import { decodeMessage, encodeMessage, type MainMessage, type PageMessage } from '../../bridge/wire.ts';
import { messageOf } from '../../core/answers.ts';
import { HOST, ORIGIN } from '../address.ts';
import type { Page, StudioWindow, WindowHost } from '../window.ts';
import { startPageServer } from './pageServer.ts';

export type WindowOptions = {
  executable: string;
  /** Where the browser keeps the pages' storage. */
  profile: string;
  program: string;
  headless: boolean;
  /** Chromium refuses its sandbox to root, who gets a window without one. */
  asRoot: boolean;
  moreFlags?: readonly string[];
};

const PAGE_ADDRESS = /^\/(splash|login|create|projects|settings|storyboard)\.html$/;

/** Near black, as the pages are, so that no white frame flashes before the first one paints. */
const BEFORE_THE_FIRST_PAGE = 'data:text/html,<title>ZEMRO</title><body style="background:%23060606">';

const PING_EVERY_MS = 5000;
const UNRESPONSIVE_AFTER_MS = 20_000;

const flags = (options: WindowOptions, port: number): string[] => [
  `--app=${BEFORE_THE_FIRST_PAGE}`,
  '--remote-debugging-pipe',
  `--user-data-dir=${options.profile}`,
  `--host-resolver-rules=MAP ${HOST}:80 127.0.0.1:${port}`,
  '--window-size=1440,900',
  ...(options.headless ? ['--headless=new', '--hide-scrollbars'] : ['--start-maximized']),
  ...(options.asRoot ? ['--no-sandbox', '--test-type'] : []),
  // Text stays sharp on displays with fractional scaling; 3D works without a graphics card.
  '--disable-gpu-rasterization',
  '--enable-unsafe-swiftshader',
  '--autoplay-policy=no-user-gesture-required',
  '--block-new-web-contents',
  // The studio is no browser: nothing is looked up, synchronised, translated or restored.
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-quic',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--disable-features=Translate,MediaRouter,OptimizationHints,InterestFeedContentSuggestions,AutofillServerCommunication',
  '--hide-crash-restore-bubble',
  '--metrics-recording-only',
  '--password-store=basic',
  '--use-mock-keychain',
  ...(options.moreFlags ?? []),
];

type Connection = Page & { socket: WebSocket; heard: number };

export async function openChromiumWindow(options: WindowOptions, host: WindowHost): Promise<StudioWindow> {
  const server = await startPageServer({
    roots: [join(options.program, 'app', 'src'), join(options.program, 'dist')],
    serve: (request) => host.serve(request),
    connected: (socket) => connect(socket),
  });
  let browser: Browser;
  try {
    browser = await puppeteer.launch({
      executablePath: options.executable,
      ignoreDefaultArgs: true,
      args: flags(options, server.port),
      defaultViewport: null,
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
    });
  } catch (error) {
    server.close();
    throw error;
  }

  const tab = (await browser.pages())[0] ?? (await browser.newPage());
  const devTools = await tab.createCDPSession();
  let current: Connection | null = null;
  let leaving = false;
  let asked = false;
  let gone = false;

  function connect(socket: WebSocket): void {
    const page: Connection = {
      socket,
      heard: Date.now(),
      send: (event, payload) => tell(socket, { event, payload }),
    };
    current = page;
    socket.on('message', (data: Buffer, isBinary) => {
      page.heard = Date.now();
      // A page whose message can't be read is at fault, not the studio: it loses its line.
      try {
        receive(page, decodeMessage(isBinary ? data : data.toString()) as PageMessage);
      } catch (error) {
        console.error('[pages]', error);
        socket.close();
      }
    });
    socket.on('error', (error) => console.error('[pages]', error.message));
    socket.on('close', () => {
      if (current === page) current = null;
    });
  }

  function receive(page: Connection, message: PageMessage): void {
    if ('member' in message) {
      void answer(page.socket, message.id, async () => host.request(message.member, message.args, page));
    } else if ('file' in message) {
      void answer(page.socket, message.id, () => pathOfDropped(devTools, message.file));
    } else if ('flushed' in message) host.flushed(message.flushed);
    else if ('blocked' in message) host.blocked(message.blocked);
    else if ('quit' in message) host.quitRequested();
  }

  /** Chromium asks before it leaves a page only when the user has touched it. */
  const touch = (): Promise<unknown> =>
    devTools.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => undefined);

  async function leaveFor(navigation: () => Promise<unknown>): Promise<void> {
    leaving = true;
    try {
      await navigation();
    } finally {
      leaving = false;
    }
    await touch();
  }

  tab.on('dialog', (dialog) => {
    if (dialog.type() !== 'beforeunload') {
      asked = true;
      return;
    }
    void (leaving ? dialog.accept() : dialog.dismiss()).catch(() => undefined);
    if (!leaving) host.closeRequested();
  });
  tab.on('error', () => host.pageGone('crashed'));
  tab.on('console', (line) => {
    const { url, lineNumber } = line.location();
    host.consoleLine({ level: line.type(), text: line.text(), source: url, line: lineNumber });
  });
  browser.on('disconnected', () => {
    if (gone) return;
    gone = true;
    clearInterval(pulse);
    server.close();
    host.closed();
  });

  const pulse = setInterval(() => {
    const page = current;
    if (!page) return;
    const silent = Date.now() - page.heard;
    // An open message box of the page stops its scripts without anything being wrong.
    if (silent > UNRESPONSIVE_AFTER_MS && !asked) {
      host.pageUnresponsive();
      page.heard = Infinity;
    }
    if (silent < PING_EVERY_MS) asked = false;
    tell(page.socket, { ping: true });
  }, PING_EVERY_MS);
  pulse.unref();

  await Promise.all([
    guardNavigation(devTools, host),
    browser.setCookie({ name: server.cookie, value: server.secret, domain: HOST, path: '/', httpOnly: true, sameSite: 'Strict' }),
    browser.defaultBrowserContext().overridePermissions(ORIGIN, ['microphone']),
  ]);

  return {
    load: (page) => leaveFor(() => tab.goto(`${ORIGIN}/${page}.html`, { waitUntil: 'domcontentloaded' })),
    reload: () => leaveFor(() => tab.reload({ waitUntil: 'domcontentloaded' })),
    page: () => current,
    focus() {
      void tab.bringToFront().catch(() => undefined);
    },
    async destroy() {
      leaving = true;
      await browser.close();
    },
  };
}

function tell(socket: WebSocket, message: MainMessage): void {
  if (socket.readyState === socket.OPEN) socket.send(encodeMessage(message));
}

async function answer(socket: WebSocket, id: number, work: () => Promise<unknown>): Promise<void> {
  try {
    tell(socket, { id, answer: await work() });
  } catch (error) {
    tell(socket, { id, error: messageOf(error) });
  }
}

/** The page holds the dropped file under a number; only the browser knows where it came from. */
async function pathOfDropped(devTools: CDPSession, file: number): Promise<string> {
  const { result } = await devTools.send('Runtime.evaluate', { expression: `window.__droppedFile(${Number(file)})` });
  if (!result.objectId) return '';
  const { path } = await devTools.send('DOM.getFileInfo', { objectId: result.objectId });
  await devTools.send('Runtime.releaseObject', { objectId: result.objectId });
  return path;
}

/** Pages may only go to pages. Everything else stays out, and a web address opens in the browser. */
async function guardNavigation(devTools: CDPSession, host: WindowHost): Promise<void> {
  devTools.on('Fetch.requestPaused', ({ requestId, request }) => {
    const url = new URL(request.url);
    if (url.origin === ORIGIN && PAGE_ADDRESS.test(url.pathname)) {
      void devTools.send('Fetch.continueRequest', { requestId }).catch(() => undefined);
      return;
    }
    void devTools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => undefined);
    if (/^https?:$/.test(url.protocol) && url.origin !== ORIGIN) host.openOutside(request.url);
  });
  await devTools.send('Fetch.enable', { patterns: [{ resourceType: 'Document', urlPattern: '*' }] });
}
