import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { BUILD_SETTINGS } from '../../app/buildSettings.ts';
import { SERVICES } from '../../app/core/services.ts';
import { findBrowser } from '../../app/platform/chromium/findBrowser.ts';
import { openChromiumWindow } from '../../app/platform/chromium/openWindow.ts';
import { printPdf } from '../../app/platform/chromium/printPdf.ts';
import type { Folders } from '../../app/platform/folders.ts';
import { secretBoxWithKey } from '../../app/platform/secrets.ts';
import { startStudio } from '../../app/start.ts';
import { gate } from './gate.ts';
import type { DialogCall, FromApp, Setting, ToApp } from './protocol.ts';

/** The whole application, with a desktop whose dialogs the test answers. */
const setting = JSON.parse(process.argv[2]!) as Setting;
const tell = (message: FromApp): void => void process.send!(message);

const waiting = new Map<number, (answer: unknown) => void>();
const watched = gate();
process.on('message', (message: ToApp) => ('ask' in message ? waiting.get(message.ask)?.(message.answer) : watched.open()));
// A test that ends takes its application along.
process.on('disconnect', () => process.exit(1));

const dialog = (name: DialogCall['dialog']) => (question: object) =>
  new Promise<never>((resolve) => {
    const ask = waiting.size + 1;
    waiting.set(ask, resolve as (answer: unknown) => void);
    tell({ ask, call: { dialog: name, question: { ...question } } });
  });

const home = join(setting.documents, '..');
const folders: Folders = {
  appData: setting.appData,
  home,
  documents: setting.documents,
  pictures: join(home, 'pictures'),
  videos: join(home, 'videos'),
  temp: tmpdir(),
  program: process.cwd(),
};

await startStudio({
  folders,
  build: { ...BUILD_SETTINGS, ...setting.build },
  services: { ...SERVICES, ...setting.services },
  pace: setting.pace,
  args: setting.args,
  // The test looks at it.
  hasDisplay: true,
  async openWindow(userData) {
    const opened = await openChromiumWindow({
      executable: findBrowser(process.platform, process.env),
      profile: join(userData, 'window'),
      program: folders.program,
      headless: true,
      asRoot: process.getuid?.() === 0,
      // A second line to the browser, for the test's own eyes and hands. They are quicker than any user's: the browser
      // would drop what they press on a page that is there and not yet painted.
      moreFlags: ['--remote-debugging-port=0', '--allow-pre-commit-input'],
    });
    // The first page comes when the test is there to look at it.
    await watched.opened;
    return opened;
  },
  openPlatform: async () => ({
    system: process.platform,
    folders,
    secrets: secretBoxWithKey(Buffer.from(setting.masterKey, 'hex')),
    dialogs: {
      openFiles: dialog('openFiles'),
      openFolder: dialog('openFolder'),
      openFolders: dialog('openFolders'),
      saveFile: dialog('saveFile'),
      message: dialog('message'),
      dismiss: () => tell({ dismiss: true }),
    },
    openPath: async (path) => {
      tell({ opened: path });
      return '';
    },
    openExternal: async (url) => tell({ opened: url }),
    printPdf: (...order) => printPdf(folders, ...order),
    relaunch: () => tell({ relaunch: true }),
  }),
});
