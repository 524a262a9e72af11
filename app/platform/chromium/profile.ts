import { mkdir, readFile, readlink, rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { dirname, join, posix } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { isDict, type Dict } from '../../core/values.ts';
import { atomicWrite } from '../../files/atomicWrite.ts';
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

/** Passwords and provider keys that the browser has kept, in the clear on some systems. */
const KEPT_LOGINS = ['Login Data', 'Login Data For Account'].flatMap((name) => [name, `${name}-journal`]);

async function readPreferences(file: string): Promise<Dict> {
  try {
    const stored: unknown = JSON.parse(await readFile(file, 'utf8'));
    return isDict(stored) ? stored : {};
  } catch {
    // At the first start there are none. The browser begins anew with broken ones too.
    return {};
  }
}

/**
 * Keys have their own place in the system's key store. The browser would offer to keep them as well, and fill them in as
 * passwords. And it would offer to translate the studio as soon as a page speaks another language than the system.
 */
export async function keepBrowserSilent(profile: string): Promise<void> {
  const file = join(profile, 'Default', 'Preferences');
  await Promise.all(KEPT_LOGINS.map((name) => rm(join(dirname(file), name), { force: true })));
  const preferences = await readPreferences(file);
  const part = (name: string): Dict => (isDict(preferences[name]) ? preferences[name] : {});
  const silent = {
    ...preferences,
    credentials_enable_service: false,
    profile: { ...part('profile'), password_manager_enabled: false },
    translate: { ...part('translate'), enabled: false },
  };
  if (isDeepStrictEqual(silent, preferences)) return;
  await mkdir(dirname(file), { recursive: true });
  await atomicWrite(file, JSON.stringify(silent));
}

/** Where the browser keeps the pages' storage. A snap may not write to the hidden folders that programs keep their data in. */
export const profileFolder = (executable: string, userData: string, home: string): string =>
  executable.startsWith('/snap/') ? posix.join(home, 'snap/chromium/common/ZEMRO') : join(userData, 'window');

/** Where the browser reaches files that are there for a moment. */
export const scratchFolder = (executable: string, { home, temp }: Pick<Folders, 'home' | 'temp'>): string =>
  executable.startsWith('/snap/') ? posix.join(home, 'snap/chromium/common') : temp;
