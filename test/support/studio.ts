import { createFilms } from '../../app/project/films.ts';
import { newSaveWatch } from '../../app/project/saveWatch.ts';
import { tellingPages } from '../../app/project/underWay.ts';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import { openDatabase } from '../../app/accounts/database.ts';
import { newSessionState, windowJobs } from '../../app/session.ts';
import { BUILD_SETTINGS } from '../../app/buildSettings.ts';
import { SERVICES } from '../../app/core/services.ts';
import { createJobs } from '../../app/jobs/jobs.ts';
import { openWeb } from '../../app/net/web.ts';
import type { Platform } from '../../app/platform/platform.ts';
import type { PageName } from '../../app/platform/window.ts';
import { findFfmpeg } from '../../app/render/ffmpeg/find.ts';
import type { Studio } from '../../app/studio.ts';

export type TestStudio = Studio & {
  /** What the studio did to its window, in order. */
  shown: PageName[];
  sent: { channel: string; payload: unknown }[];
  opened: string[];
  restarts: number;
  /** What the next dialogs answer, first one first. */
  dialogAnswers: unknown[];
};

/** A studio without a window, in a folder of its own that goes when the test ends. */
export async function testStudio(t: TestContext, given: Partial<Studio> = {}): Promise<TestStudio> {
  // The random ending mkdtemp adds gives each call its own folder, so tests running side by side
  // do not share a database.
  const root = await mkdtemp(join(tmpdir(), 'zemro-studio-'));
  // The last lines of a log may still be on their way.
  t.after(() => rm(root, { recursive: true, force: true, maxRetries: 5 }));
  const folder = (name: string): string => join(root, name);
  const userData = folder('user-data');
  // Only this folder is made here; home, documents, pictures and videos are bare paths until
  // something creates them.
  await mkdir(userData);

  // The dialogs hold on to this very array, so a test must push answers into it; assigning a new
  // array to the studio would leave them reading the old one.
  const dialogAnswers: unknown[] = [];
  const opened: string[] = [];
  // An unexpected dialog fails the test at once instead of hanging. The length is checked, not the
  // answer, so undefined can be queued as an answer too.
  const dialog = async (): Promise<never> => {
    if (!dialogAnswers.length) throw new Error('No answer is ready for this dialog');
    return dialogAnswers.shift() as never;
  };
  const open = async (address: string): Promise<string> => {
    opened.push(address);
    return '';
  };
  const platform: Platform = {
    system: process.platform,
    folders: {
      appData: root,
      home: folder('home'),
      documents: folder('documents'),
      pictures: folder('pictures'),
      videos: folder('videos'),
      temp: tmpdir(),
      program: process.cwd(),
    },
    secrets: {
      available: true,
      // XOR with the same byte undoes itself: "A" is 0x41, is kept as 0xe4, and 0xe4 ^ 0xa5 gives
      // 0x41 again. The stored bytes therefore differ from the text, yet decrypt restores it.
      encrypt: (text) => Buffer.from(text).map((byte) => byte ^ 0xa5),
      decrypt: (bytes) => Buffer.from(bytes.map((byte) => byte ^ 0xa5)).toString(),
    },
    dialogs: { openFiles: dialog, openFolder: dialog, openFolders: dialog, saveFile: dialog, message: dialog, dismiss: () => undefined },
    openPath: open,
    openExternal: async (address) => void (await open(address)),
    // As if every document were a PDF already.
    printPdf: async (document) => Buffer.from(document),
    relaunch: () => undefined,
  };

  const session = newSessionState();
  // The given parts are spread last and so win. The callbacks below name this constant, which
  // works because they read it only when called, after it has been assigned.
  const studio: TestStudio = {
    platform,
    userData,
    version: '1.0.0',
    build: BUILD_SETTINGS,
    services: SERVICES,
    ffmpeg: findFfmpeg(process.platform, process.env),
    // Nobody waits for a stand-in.
    web: openWeb(given.services ?? SERVICES, 0),
    database: given.database ?? (await openDatabase(userData)),
    saves: newSaveWatch(),
    session,
    page: () => null,
    send: (channel, payload) => void studio.sent.push({ channel, payload }),
    show: async (page) => void studio.shown.push(page),
    focusPage: () => undefined,
    clipboard: { write: async () => undefined, read: async () => '' },
    // The count is a plain number on this object, so read it from the studio after the restart; a
    // copy taken earlier stays at its old value.
    restart: () => void (studio.restarts += 1),
    films: given.films ?? createFilms((folderPath) => studio.send('project:lockWarning', { folderPath }), tellingPages(() => studio)),
    jobs: windowJobs(session),
    ownJobs: createJobs(),
    onLeaveProject: new Set(),
    shown: [],
    sent: [],
    opened,
    restarts: 0,
    dialogAnswers,
    ...given,
  };
  return studio;
}
