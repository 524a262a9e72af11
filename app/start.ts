import { chmod, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { BuildSettings } from './buildSettings.ts';
import { messageOf } from './core/answers.ts';
import type { Services } from './core/services.ts';
import type { Folders } from './platform/folders.ts';
import type { SelfCheck } from './mcp/selfcheck.ts';
import { keepOutputClean } from './mcp/standardOutput.ts';
import { takeInstanceLock, type InstanceLock } from './platform/instanceLock.ts';
import type { Platform } from './platform/platform.ts';
import type { OpenedWindow, StudioWindow } from './platform/window.ts';
import { APP_NAME, migrateUserDataOnce } from './shell/carryOver.ts';

/** Only tries the server for outside agents, and opens no window. */
const SELFCHECK = '--mcp-selfcheck';

export type Start = {
  folders: Folders;
  build: BuildSettings;
  services: Services;
  /** The part of every wait for a service that is kept: 1 unless a test is in a hurry. */
  pace?: number;
  args: readonly string[];
  /** Without a display the pages work, but nobody sees them. */
  hasDisplay: boolean;
  openWindow(userData: string): Promise<OpenedWindow>;
  openPlatform(): Promise<Platform>;
};

/** What the studio holds once it has begun; a start that fails gives it back. */
export type Begun = {
  lock: InstanceLock;
  /** None when this start only checks something and ends. */
  opening: Promise<OpenedWindow> | null;
  /** What another start may want of this one: the window, as soon as somebody looks after it, or a check. */
  shown: { window: StudioWindow | null; selfcheck?: () => Promise<SelfCheck> };
};

/**
 * The first steps of a start, kept light: the browser takes longest to come up, so it begins
 * before the rest of the studio is even loaded.
 */
export async function startStudio(start: Start): Promise<void> {
  const userData = join(start.folders.appData, APP_NAME);
  const isCheck = start.args.includes(SELFCHECK);
  if (isCheck) keepOutputClean();
  const begun: Partial<Begun> = {};
  let platform: Promise<Platform> | undefined;
  const openPlatform = (): Promise<Platform> => (platform ??= start.openPlatform());
  try {
    const shown: Begun['shown'] = { window: null };
    const lock = await takeInstanceLock(userData, isCheck ? SELFCHECK : '', async (wish) => {
      if (wish === SELFCHECK) return JSON.stringify(await (shown.selfcheck?.() ?? notYet('ZEMRO is just starting.')));
      shown.window?.focus();
      return start.hasDisplay ? '' : hiddenCopy();
    });
    if ('says' in lock) {
      if (isCheck) return sayAndExit(lock.says ? (JSON.parse(lock.says) as SelfCheck) : notYet('The running ZEMRO does not answer.'));
      if (lock.says) await tell(openPlatform, 'ZEMRO is already running', lock.says);
      process.exit(0);
    }
    Object.assign(begun, { lock, shown });

    await migrateUserDataOnce(start.folders.appData);
    // Closed to others on this machine: its files hold accounts and a token.
    const folder = mkdir(userData, { recursive: true, mode: 0o700 }).then(() =>
      // It may be older than this rule. A disk without modes keeps nobody from working.
      chmod(userData, 0o700).catch((error: unknown) => console.warn('[startup]', messageOf(error))),
    );
    const opening = isCheck ? null : folder.then(() => start.openWindow(userData));
    // Awaited, and its failure told, once the studio behind it stands.
    opening?.catch(() => undefined);
    begun.opening = opening;

    const { runStudio } = await import('./run.ts');
    await runStudio({ ...start, openPlatform, userData, lock, shown, opening });
  } catch (error) {
    console.error('[startup]', error);
    await giveUp(begun);
    // What happened comes first; where it did is for whoever gets a report of it.
    const detail = /^ +at [^]*/m.exec((error instanceof Error && error.stack) || '')?.[0];
    await tell(openPlatform, 'ZEMRO failed to start', messageOf(error), detail);
    process.exit(1);
  }
}

const notYet = (error: string): SelfCheck => ({ ok: false, step: 'selfcheck', error });

/** The one line that whoever asked for a check reads. */
export function sayAndExit(result: SelfCheck): void {
  process.stdout.write(`${JSON.stringify(result)}\n`, () => process.exit(result.ok ? 0 : 1));
}

const hiddenCopy = (): string =>
  `It was started without a display, so it has no window to show. End it first (its process is ${process.pid}), then start ZEMRO again.`;

/** An empty window would hide what there is to say. */
async function giveUp({ lock, opening, shown }: Partial<Begun>): Promise<void> {
  if (shown) shown.window = null;
  await opening?.then((window) => window.close()).catch(() => undefined);
  lock?.release();
}

async function tell(openPlatform: Start['openPlatform'], title: string, message: string, detail?: string): Promise<void> {
  try {
    const { dialogs } = await openPlatform();
    await dialogs.message({ kind: 'error', title, message, detail, buttons: ['OK'] });
  } catch {
    // Whoever has no dialogs has a terminal.
    console.error(`${title}. ${message}`);
  }
}
