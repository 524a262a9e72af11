import { readlink, rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join, posix } from 'node:path';
import type { Folders } from '../folders.ts';

/** What Chromium marks a profile in use with. */
const MARKS = ['SingletonLock', 'SingletonSocket', 'SingletonCookie'];

/**
 * A power cut leaves the marks. Chromium sees through those of this machine, but once the machine has got another
 * name (a laptop on another network), it takes the profile for one in use elsewhere, for good. The studio has made
 * sure before that no other copy of it is running.
 */
export async function removeStaleMarks(profile: string): Promise<void> {
  const owner = await readlink(join(profile, 'SingletonLock')).catch(() => null);
  if (owner === null || owner.replace(/-\d+$/, '') === hostname()) return;
  await Promise.all(MARKS.map((name) => rm(join(profile, name), { force: true })));
}

/** Where the browser keeps the pages' storage. A snap may not write to the hidden folders that programs keep their data in. */
export const profileFolder = (executable: string, userData: string, home: string): string =>
  executable.startsWith('/snap/') ? posix.join(home, 'snap/chromium/common/ZEMRO') : join(userData, 'window');

/** Where the browser reaches files that are there for a moment. */
export const scratchFolder = (executable: string, { home, temp }: Pick<Folders, 'home' | 'temp'>): string =>
  executable.startsWith('/snap/') ? posix.join(home, 'snap/chromium/common') : temp;
