import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { BuildSettings } from './buildSettings.ts';
import type { Services } from './core/services.ts';
import type { Folders } from './platform/folders.ts';
import { takeInstanceLock } from './platform/instanceLock.ts';
import type { Platform } from './platform/platform.ts';
import type { StudioWindow, WindowHost } from './platform/window.ts';
import { APP_NAME, migrateUserDataOnce } from './shell/carryOver.ts';

export type Start = {
  folders: Folders;
  build: BuildSettings;
  services: Services;
  /** The part of every wait for a service that is kept: 1 unless a test is in a hurry. */
  pace?: number;
  args: readonly string[];
  /** Starts the window; it shows its first page once it has been told who looks after it. */
  openWindow(userData: string): Promise<(host: WindowHost) => StudioWindow>;
  openPlatform(): Promise<Platform>;
};

/**
 * The first steps of a start, kept light: the browser takes longest to come up, so it begins
 * before the rest of the studio is even loaded.
 */
export async function startStudio(start: Start): Promise<void> {
  const userData = join(start.folders.appData, APP_NAME);
  const shown: { window: StudioWindow | null } = { window: null };
  const lock = await takeInstanceLock(userData, () => shown.window?.focus());
  if (!lock) process.exit(0);

  await migrateUserDataOnce(start.folders.appData);
  // Closed to others on this machine: its files hold accounts and a token.
  const folder = mkdir(userData, { recursive: true, mode: 0o700 });
  const window = start.args.includes('--mcp-selfcheck') ? null : folder.then(() => start.openWindow(userData));
  // Awaited, and its failure told, once the studio behind it stands.
  window?.catch(() => undefined);

  const { runStudio } = await import('./run.ts');
  await runStudio({ ...start, userData, lock, shown, opening: window });
}
