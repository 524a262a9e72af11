/*
 * Writes the document into a temporary folder, opens it in a headless browser started for this one
 * order, and reads the PDF back in pieces. Opening and printing talk to the page over its own
 * session on the shared line. An abort closes that line, which ends the browser and so fails
 * whatever step is under way. The folder is left only after the browser has ended.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { inTemporaryFolder } from '../../files/temporaryFolder.ts';
import type { Folders } from '../folders.ts';
import type { Paper } from '../paper.ts';
import type { Platform } from '../platform.ts';
import { speakDevTools, type DevTools } from './devTools.ts';
import { findBrowser } from './findBrowser.ts';
import { launchBrowser } from './launch.ts';
import { scratchFolder } from './profile.ts';

/** Stands before everything that comes from the film. */
const RULES = `<!doctype html><meta charset="utf-8"><meta http-equiv="Content-Security-Policy"
  content="default-src 'none'; img-src data:; style-src 'unsafe-inline'">`;

/**
 * No host name resolves in this browser, whatever the document asks for.
 */
const SWITCHES = [
  '--host-resolver-rules=MAP * ~NOTFOUND',
  // The printer names it as the document's creator.
  '--user-agent=Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Safari/537.36',
];

/** Width and height in inches, upright. */
const SIZES: Readonly<Record<Paper['size'], readonly [number, number]>> = Object.freeze({ A4: [210 / 25.4, 297 / 25.4], Letter: [8.5, 11] });

const CHUNK = 8 * 1024 * 1024;

async function openPage(browser: DevTools, session: (id: string) => DevTools, address: string): Promise<DevTools> {
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank' });
  // With `flatten`, the page's messages come over the same line, marked with its session id, as
  // `speakDevTools` expects.
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true });
  const page = session(sessionId);
  // Listens before navigating, since the event may come before the reply to `Page.navigate` has
  // been dealt with.
  const loaded = new Promise<void>((resolve) => page.on('Page.loadEventFired', () => resolve()));
  await page.send('Page.enable');
  const { errorText } = await page.send('Page.navigate', { url: address });
  if (errorText) throw new Error(`The document could not be opened: ${errorText}`);
  // With everything in the document itself, its pictures are there by then.
  await loaded;
  return page;
}

async function print(page: DevTools, { size, landscape }: Paper): Promise<Buffer> {
  // The size stays upright even for landscape; the browser turns the paper itself.
  const [paperWidth, paperHeight] = SIZES[size];
  const margins = { marginTop: 0, marginRight: 0, marginBottom: 0, marginLeft: 0 };
  const { stream } = await page.send('Page.printToPDF', {
    landscape, paperWidth, paperHeight, ...margins, printBackground: true, transferMode: 'ReturnAsStream',
  });
  const parts: Buffer[] = [];
  for (;;) {
    const { data, base64Encoded, eof } = await page.send('IO.read', { handle: stream!, size: CHUNK });
    // Kept before `eof` is looked at, because the last answer may carry data too.
    parts.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'));
    if (eof) return Buffer.concat(parts);
  }
}

/** Prints with a browser of its own: the one of the window can't on every system, and would stand still meanwhile. */
export function printPdf(folders: Folders, ...[document, paper, signal]: Parameters<Platform['printPdf']>): Promise<Uint8Array> {
  const executable = findBrowser(process.platform, process.env);
  return inTemporaryFolder(scratchFolder(executable, folders), 'zemro-pdf-', async (folder) => {
    // A signal that fired while the folder was being made would never call the listener added
    // below.
    signal.throwIfAborted();
    const asRoot = process.getuid?.() === 0;
    const line = launchBrowser({ executable, profile: join(folder, 'browser'), headless: true, asRoot }, SWITCHES);
    let tellEnded: () => void;
    const ended = new Promise<void>((resolve) => (tellEnded = resolve));
    const session = speakDevTools(line, () => tellEnded());
    signal.addEventListener('abort', line.close, { once: true });
    try {
      const file = join(folder, 'document.html');
      // The rules go first, so that their policy already holds when the parser meets the film's
      // content.
      await writeFile(file, [RULES, document]);
      // Waiting for the load event is no command, so the end of the browser wouldn't reject it.
      // The race ends that wait, with `page` undefined.
      const page = await Promise.race([openPage(session(), session, pathToFileURL(file).href), ended]);
      if (!page) throw new Error('The browser has ended.');
      // Without `await` here, `finally` would close the line while the printing still runs.
      return await print(page, paper);
    } finally {
      signal.removeEventListener('abort', line.close);
      line.close();
      // Until then the browser may still write to its profile in the folder that is about to be
      // cleared.
      await ended;
    }
  });
}
