import { dirname, extname } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { isHeld, replaceForGood, writeFlushed } from './atomicWrite.ts';
import { ensureFolder, newFile, whole } from './wholeFile.ts';

const ATTEMPTS = 8;

type Wait = (ms: number) => Promise<unknown>;

/**
 * Writes what can't be had again for free. It outlasts the seconds in which a virus scanner, a drive being
 * synchronised or a share hides a folder or holds a file.
 */
async function patiently<T>(folder: string, write: () => Promise<T>, wait: Wait): Promise<T> {
  for (let failed = 1; ; failed++) {
    try {
      await ensureFolder(folder).catch(() => undefined);
      return await write();
    } catch (error) {
      const mayPass = isHeld(error) || (error as NodeJS.ErrnoException).code === 'ENOENT';
      if (!mayPass || failed === ATTEMPTS) throw error;
      await wait(200 * failed);
    }
  }
}

/** Puts a file in the place of an earlier one, which stays until the new one is whole. */
export const writeFileWithRetry = (target: string, bytes: Uint8Array, wait: Wait = pause): Promise<void> => {
  const folder = dirname(target);
  const fill = (hidden: string): Promise<void> => writeFlushed(hidden, bytes);
  return patiently(folder, () => whole(folder, extname(target), fill, (hidden) => replaceForGood(hidden, target)), wait);
};

/** Adds a file under the first free name of a folder and answers that name. */
export const newFileWithRetry = (
  { folder, base, extension }: { folder: string; base: string; extension: string },
  bytes: Uint8Array,
  wait: Wait = pause,
): Promise<string> => patiently(folder, () => newFile(folder, base, extension, (hidden) => writeFlushed(hidden, bytes)), wait);
