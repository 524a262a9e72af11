import { mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../core/answers.ts';
import { isRunning } from './isRunning.ts';

const DAY_MS = 24 * 3600 * 1000;

const tell = (error: unknown): void => console.warn('[files]', messageOf(error));

/** Whether the studio that made a temporary folder has ended: its process stands in the name. */
function isAbandoned(name: string): boolean {
  const [, pid] = /-(\d+)\.\w{6}$/.exec(name) ?? [];
  return pid !== undefined && !isRunning(Number(pid));
}

/** A power cut in the middle of a render leaves gigabytes behind. What others still write is younger, by the clock of the disk. */
export async function removeLeftovers(parent: string, isOurs: (name: string) => boolean, now = Date.now()): Promise<void> {
  for (const name of (await readdir(parent).catch(tell)) ?? []) {
    if (!isOurs(name)) continue;
    // Others come to their end meanwhile.
    const found = await stat(join(parent, name)).catch(() => null);
    // What only another user may remove stays, and keeps nothing else.
    if (found && (isAbandoned(name) || now - found.mtimeMs > DAY_MS)) await rm(join(parent, name), { recursive: true, force: true }).catch(tell);
  }
}

/** Makes a folder for as long as some work takes, which removes it at its end. */
export async function makeTemporaryFolder(parent: string, start: string): Promise<string> {
  await removeLeftovers(parent, (name) => name.startsWith(start));
  return mkdtemp(join(parent, `${start}${process.pid}.`));
}

/** A virus scanner may still look at what was just written there. */
export const removeTemporaryFolder = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(tell);

/** Works in a folder of its own, which is gone afterwards. */
export async function inTemporaryFolder<T>(parent: string, start: string, work: (folder: string) => Promise<T>): Promise<T> {
  const folder = await makeTemporaryFolder(parent, start);
  try {
    return await work(folder);
  } finally {
    await removeTemporaryFolder(folder);
  }
}
