import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeSync } from 'node:fs';
import { open, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { randomBase36 } from '../core/ids.ts';

/** A virus scanner or an indexer may hold the target for a moment; these waits outlast it. Windows replaces nothing that is open. */
const RENAME_WAITS_MS = [0, 20, 60, 150, ...(process.platform === 'win32' ? [400, 1000, 2000] : [])];
const HELD_FOR_A_MOMENT = new Set(['EPERM', 'EACCES', 'EBUSY', 'ENOTEMPTY', 'UNKNOWN']);

export const isHeld = (error: unknown): boolean => HELD_FOR_A_MOMENT.has((error as NodeJS.ErrnoException).code ?? '');

const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * Where a file is written before it takes its place. A film may come with links from every name that can be guessed to
 * files of the user, so each write has a name of its own, and writes into nothing that is there.
 */
export const unfinished = (path: string): string => `${path}.${randomBase36(12)}.tmp`;

/** Writes a new file and waits until the disk has it; a failure leaves nothing behind. */
export async function writeFlushed(path: string, data: string | Uint8Array): Promise<void> {
  const file = await open(path, 'wx');
  try {
    await file.writeFile(data);
    await file.sync();
  } catch (error) {
    await file.close().catch(() => undefined);
    await rm(path, { force: true }).catch(() => undefined);
    throw error;
  }
  await file.close();
}

/** Puts a finished file in the place of another. */
export async function moveOver(temporary: string, path: string): Promise<void> {
  for (const [attempt, wait] of RENAME_WAITS_MS.entries()) {
    if (wait) await pause(wait);
    try {
      return await rename(temporary, path);
    } catch (error) {
      if (!isHeld(error) || attempt === RENAME_WAITS_MS.length - 1) throw error;
    }
  }
}

/** The same; when it fails, the finished file is removed. */
export async function replaceWith(temporary: string, path: string): Promise<void> {
  try {
    await moveOver(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined);
    throw error;
  }
}

/**
 * The same, and waits until the disk has the new name too: until then a power cut brings the old file back. Windows
 * and some shares can't be asked for that; there the file has to do.
 */
export async function replaceForGood(temporary: string, path: string): Promise<void> {
  await replaceWith(temporary, path);
  const folder = await open(dirname(path)).catch(() => undefined);
  await folder?.sync().catch(() => undefined);
  await folder?.close();
}

/**
 * Replaces a file in one step: the data reaches the disk under a neighbouring name before the
 * rename, so that a power cut leaves either the old file or the new one, whole.
 */
export async function atomicWrite(path: string, data: string | Uint8Array): Promise<void> {
  const temporary = unfinished(path);
  await writeFlushed(temporary, data);
  await replaceForGood(temporary, path);
}

/** The same for the few callers that must be done before they return. A `spare` name is known, for a recovery from there. */
export function atomicWriteSync(path: string, data: string | Uint8Array, spare?: string): void {
  const temporary = spare ?? unfinished(path);
  try {
    const file = openSync(temporary, spare ? 'w' : 'wx');
    try {
      const bytes = typeof data === 'string' ? Buffer.from(data) : data;
      for (let written = 0; written < bytes.length; ) written += writeSync(file, bytes, written);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameOverSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

function renameOverSync(from: string, to: string): void {
  for (let attempt = 1; ; attempt++) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (!isHeld(error) || attempt === RENAME_WAITS_MS.length) throw error;
    }
  }
}
