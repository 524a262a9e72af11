/*
 * Builds the studio object, wires its parts to one another, and then either checks itself and
 * exits or opens the window and starts the server. The parts reach the window through
 * `shown.window`, read afresh at each call, so they can be made before it exists and fall silent
 * once it is null. Some callbacks name `studio` or `end` ahead of their assignment, which holds as
 * long as none of them runs before that. Both ways out release the lock.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { openDatabase } from './accounts/database.ts';
import { filmFolder, isSameFolder, leaveProject, newSessionState, windowJobs } from './session.ts';
import { createRegistry } from './bridge/registry.ts';
import { messageOf } from './core/answers.ts';
import { askOnlyFor } from './files/exists.ts';
import { genLog } from './generation/genLog.ts';
import { boughtForGone } from './generation/runs/homeless.ts';
import { createJobs } from './jobs/jobs.ts';
import { createMcpControl } from './mcp/control.ts';
import { openWeb } from './net/web.ts';
import { findFfmpeg } from './render/ffmpeg/find.ts';
import { isOnStrangeShare, rememberShares } from './settings/shares.ts';
import { noticingChoices } from './shell/choices.ts';
import { ANSWER_WITHIN_MS, createFilms } from './project/films.ts';
import { onOutsideSave } from './project/outsideSaves.ts';
import { newSaveWatch } from './project/saveWatch.ts';
import { tellingPages } from './project/underWay.ts';
import { createClosing } from './shell/closing.ts';
import { catchCrashes, purgeOldCrashLogs } from './shell/crashLogs.ts';
import { returningFocus } from './shell/returnFocus.ts';
import { announceUpdate } from './shell/updateCheck.ts';
import { createWindowHost } from './shell/windowHost.ts';
import { sayAndExit, type Begun, type Start } from './start.ts';
import type { Studio } from './studio.ts';

type Run = Start & Begun & { userData: string };

/** The studio from its first record to its last, in this order. */
export async function runStudio({ folders, build, services, pace, userData, lock, shown, opening, openPlatform }: Run): Promise<void> {
  // Read first because `catchCrashes` takes the version; if it can't be read, the start is
  // rejected here.
  const { version } = JSON.parse(await readFile(join(folders.program, 'package.json'), 'utf8')) as { version: string };
  catchCrashes(userData, version);
  const desktop = await openPlatform();
  const focusPage = (): void => shown.window?.focus();
  const dialogs = noticingChoices(returningFocus(desktop.dialogs, focusPage, (isOpen) => studio.send('dialog:open', { isOpen })), (paths) => rememberShares(studio, paths));
  const platform = { ...desktop, dialogs };

  const session = newSessionState();
  const studio: Studio = {
    platform,
    userData,
    version,
    build,
    services,
    ffmpeg: findFfmpeg(process.platform, process.env),
    web: openWeb(services, pace, genLog({ userData }, 'JOB')),
    database: await openDatabase(userData),
    session,
    saves: newSaveWatch(),
    page: () => shown.window?.page() ?? null,
    send: (channel, payload) => shown.window?.page()?.send(channel, payload),
    show: async (page) => shown.window?.load(page),
    focusPage,
    clipboard: {
      write: async (text) => shown.window?.clipboard.write(text),
      read: async () => (await shown.window?.clipboard.read()) ?? '',
    },
    restart: () => void end(() => platform.relaunch()),
    films: createFilms((folderPath) => {
      // The page hears of the film in its window alone. With no project open `filmFolder` gives
      // null, which equals no real path, so nothing is sent.
      if (isSameFolder(filmFolder(studio.session), folderPath)) studio.send('project:lockWarning', { folderPath });
    }, tellingPages(() => studio)),
    jobs: windowJobs(session),
    ownJobs: createJobs(),
    onLeaveProject: new Set(),
  };
  onOutsideSave((folder) => {
    if (isSameFolder(filmFolder(session), folder)) studio.send('project:externalChange', { folder });
  });
  // The folder decides whether the page is told and is then left out of the message.
  boughtForGone.follow(({ folder, ...result }) => {
    if (isSameFolder(filmFolder(session), folder)) studio.send('shot:boughtForGone', result);
  });
  askOnlyFor((path) => !isOnStrangeShare(studio, path));
  purgeOldCrashLogs(userData);
  const mcp = createMcpControl(studio);
  shown.selfcheck = mcp.selfcheck;
  // A start without an opening makes no window: the server is checked and stopped, and the lock
  // given back before the result goes to `sayAndExit`.
  if (!opening) {
    const result = await mcp.selfcheck();
    await mcp.stop();
    lock.release();
    return sayAndExit(result);
  }

  const end = async (last: () => void = () => undefined): Promise<void> => {
    const { window } = shown;
    // Cleared before the window is destroyed, so that `closed` below, which tests it, doesn't
    // begin a second `end`.
    shown.window = null;
    // Both waits are bounded, `leaveProject` by its own ten seconds and the server by
    // ANSWER_WITHIN_MS. They run side by side, so the longer limit counts, not the sum.
    await Promise.all([leaveProject(studio), Promise.race([mcp.stop(), wait(ANSWER_WITHIN_MS)])]);
    await studio.films.letGoOfAll();
    // A window that fails to close is logged and passed over; otherwise the lock would not be
    // released nor the process ended.
    await window?.destroy().catch((error: unknown) => console.error('[shutdown]', messageOf(error)));
    lock.release();
    // Runs once the lock is free, so that a relaunched studio can take it, and before the exit,
    // after which nothing runs.
    last();
    process.exit(0);
  };
  const closing = createClosing({
    saves: studio.saves,
    // Work can sit in three places: the window's jobs, the studio's own, and the films still held.
    isBusy: () => studio.jobs.isBusy() || studio.ownJobs.isBusy() || studio.films.isBusy(),
    requestFlush: () => studio.send('app:flushSave', undefined),
    ask: (question, signal) => platform.dialogs.message({ ...question, signal }),
    end,
    wait: (ms) => wait(ms),
  });
  // A listener replaces Node's default of ending the process at once, so a signal leaves by way of
  // `closing` too.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void closing.leave('quit'));

  const { lookAfter } = await opening;
  // Set before the first page is loaded, since `studio.page` and `studio.send` find the window
  // through it.
  shown.window = lookAfter(
    createWindowHost({
      studio,
      closing,
      answer: createRegistry(studio, mcp),
      reload: async () => shown.window?.reload(),
      closed: () => void (shown.window && end()),
    }),
  );
  await shown.window.load('splash');
  // Neither this nor the server's start is awaited, so a slow answer doesn't hold up the window.
  void announceUpdate(studio);
  void mcp.start();
}
