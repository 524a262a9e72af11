import { dirname, extname } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { isHeld, replaceForGood, writeFlushed } from './atomicWrite.ts';
import { ensureFolder, whole } from './wholeFile.ts';

const ATTEMPTS = 8;

/**
 * Writes what can't be had again for free. It outlasts the seconds in which a virus scanner, a drive being
 * synchronised or a share hides a folder or holds a file; the earlier file stays until the new one is whole.
 */
export async function writeFileWithRetry(
  target: string,
  bytes: Uint8Array,
  wait: (ms: number) => Promise<unknown> = pause,
): Promise<string> {
  const folder = dirname(target);
  for (let failed = 1; ; failed++) {
    try {
      await ensureFolder(folder).catch(() => undefined);
      await whole(folder, extname(target), (hidden) => writeFlushed(hidden, bytes), (hidden) => replaceForGood(hidden, target));
      return target;
    } catch (error) {
      const mayPass = isHeld(error) || (error as NodeJS.ErrnoException).code === 'ENOENT';
      if (!mayPass || failed === ATTEMPTS) throw error;
      await wait(200 * failed);
    }
  }
}
