import { spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { HOST } from '../../core/address.ts';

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

/** Near black, as the pages are, so that no white frame flashes before the first one paints. */
const BEFORE_THE_FIRST_PAGE = 'data:text/html,<title>ZEMRO</title><body style="background:%23060606">';

/** The studio is no browser: nothing is looked up, synchronised, translated or restored. */
const NO_BROWSER = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--metrics-recording-only',
  '--password-store=basic',
  '--use-mock-keychain',
];

/** Started from an administrator's terminal, the browser would hand its window to another copy and end. */
export const ownWindow = (system: NodeJS.Platform): string[] =>
  system === 'win32' ? ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'] : [];

export type BrowserOptions = Pick<WindowOptions, 'executable' | 'profile' | 'headless' | 'asRoot'>;

const flags = (options: WindowOptions, port: number): string[] => [
  `--app=${BEFORE_THE_FIRST_PAGE}`,
  `--host-resolver-rules=MAP ${HOST}:80 127.0.0.1:${port}`,
  '--window-size=1440,900',
  // What task bars and docks on Linux group windows and find their picture by.
  '--class=ZEMRO',
  // Keeps a bar off the window that warns of the switches here.
  '--test-type',
  // Text stays sharp on displays with fractional scaling; 3D works without a graphics card.
  '--disable-gpu-rasterization',
  '--enable-unsafe-swiftshader',
  '--autoplay-policy=no-user-gesture-required',
  '--block-new-web-contents',
  '--disable-pinch',
  '--force-dark-mode',
  '--disable-quic',
  // Pages that were left would be kept, with the whole film, for a way back that there is not.
  '--disable-features=BackForwardCache,MediaRouter,OptimizationHints,InterestFeedContentSuggestions,AutofillServerCommunication',
  // Local storage keeps what a film has yet to be told. Otherwise it reaches the disk many seconds later.
  '--enable-aggressive-domstorage-flushing',
  '--hide-crash-restore-bubble',
  ...(options.moreFlags ?? []),
];

/** Enough for one line. */
const LAST_WORDS = 2000;

/** The line to a browser, in the form its steering library takes. */
export type Line = {
  send(message: string): void;
  close(): void;
  onmessage?: (message: string) => void;
  /** Handed the last thing the browser said. */
  onclose?: (lastWords: string) => void;
};

/** Opens an address in the user's own browser, where that is the program the window runs in. */
export function openInOwnProfile(executable: string, url: string): void {
  spawn(executable, [url], { stdio: 'ignore', detached: true })
    .on('error', (error) => console.error('[window] A link could not be opened:', error))
    .unref();
}

/** Starts the window's browser; needs nothing but Node, so that it comes up while everything else loads. */
export const launchWindow = (options: WindowOptions, port: number): Line => launchBrowser(options, flags(options, port));

export function launchBrowser({ executable, profile, headless, asRoot }: BrowserOptions, more: readonly string[]): Line {
  const switches = [
    '--remote-debugging-pipe',
    `--user-data-dir=${profile}`,
    ...(headless ? ['--headless=new', '--hide-scrollbars'] : []),
    ...(asRoot ? ['--no-sandbox'] : []),
    ...NO_BROWSER,
    ...ownWindow(process.platform),
    ...more,
  ];
  const child = spawn(executable, switches, {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // On Linux the window has this theme's colour until its page paints, and the usual one is white.
    env: { ...process.env, GTK_THEME: 'Adwaita:dark' },
    // Ctrl+C in the terminal would end the browser too, before the page has saved.
    detached: process.platform !== 'win32',
  });
  const output = child.stdio[3] as Writable;
  const input = child.stdio[4] as Readable;
  const early: string[] = [];
  let ended = false;
  let listener: Line['onmessage'];
  let unfinished: Buffer[] = [];
  let said = '';
  child.stderr?.setEncoding('utf8').on('data', (text: string) => (said = (said + text).slice(-LAST_WORDS)));

  const end = (): void => {
    if (ended) return;
    ended = true;
    line.onclose?.(said.trim().split('\n').at(-1)!.trim());
  };
  const line: Line = {
    send: (message) => void output.write(`${message}\0`),
    close: () => output.end(),
    get onmessage() {
      return listener;
    },
    set onmessage(given) {
      listener = given;
      for (const message of early.splice(0)) given?.(message);
    },
  };

  input.on('data', (data: Buffer) => {
    let start = 0;
    for (let at = data.indexOf(0); at !== -1; at = data.indexOf(0, start)) {
      const message = Buffer.concat([...unfinished, data.subarray(start, at)]).toString();
      unfinished = [];
      start = at + 1;
      if (listener) listener(message);
      else early.push(message);
    }
    if (start < data.length) unfinished.push(data.subarray(start));
  });
  // Writing to a browser that has just gone is no crash of the studio; its end is told below.
  output.on('error', () => undefined);
  child.on('error', end);
  const kill = (): void => void child.kill();
  process.once('exit', kill);
  child.on('exit', () => {
    process.off('exit', kill);
    // What it said last may still be on its way.
    setTimeout(end, 50);
  });
  return line;
}
