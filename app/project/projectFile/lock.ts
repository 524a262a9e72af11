import { rm } from 'node:fs/promises';
import { hostname, uptime } from 'node:os';
import { join } from 'node:path';
import { isDict, textOrEmpty } from '../../core/values.ts';
import { atomicWrite, writeFlushed } from '../../files/atomicWrite.ts';
import { folderKey } from '../../files/folderKey.ts';
import { ifThere } from '../../files/ifThere.ts';
import { isRunning } from '../../files/isRunning.ts';
import { readRegular } from '../../files/regularFile.ts';

/**
 * The file that says which running copy of the studio may write a project. Reading is free to all.
 */

export const LOCK_FILE = '.zemro-lock';

/** Well above three missed refreshes, so that a stalled network drive does not drop the guard. */
const LOCK_STALE_MS = 300_000;

export type LockRecord = { pid: number | null; ts: string | null; host: string };

export type LockState =
  | { ok: true; own?: true; stale?: LockRecord }
  | { ok: false; conflict: LockRecord; ageSeconds: number };

/** Read once: a laptop that changes network may get a new name and would no longer know its own lock. */
const HOST = hostname();

const UNREADABLE: LockRecord = Object.freeze({ pid: null, ts: null, host: 'unknown' });

const lockPath = (folder: string): string => join(folder, LOCK_FILE);

const isOwn = (lock: LockRecord): boolean => lock.pid === process.pid && lock.host === HOST;

/** Whether the running copy that wrote a lock has ended for certain. */
export function hasEnded({ pid, ts, host }: LockRecord): boolean {
  if (host !== hostname()) return false;
  // After a power cut another program may go by the same number.
  if (pid === null || pid === process.pid || Date.parse(ts ?? '') < Date.now() - uptime() * 1000) return true;
  return !isRunning(pid);
}

async function readLock(folder: string): Promise<LockRecord | undefined> {
  try {
    const text = await ifThere(readRegular(lockPath(folder)));
    if (text === undefined) return undefined;
    const lock: unknown = JSON.parse(text.toString());
    if (!isDict(lock)) return UNREADABLE;
    return {
      pid: typeof lock.pid === 'number' ? lock.pid : null,
      ts: typeof lock.ts === 'string' ? lock.ts : null,
      host: textOrEmpty(lock.host) || 'unknown',
    };
  } catch {
    return UNREADABLE;
  }
}

const isForeign = (lock: LockRecord | undefined): boolean =>
  lock !== undefined && lock !== UNREADABLE && !isOwn(lock) && !hasEnded(lock);

/** Whether another running copy has the folder, even one that has not refreshed its lock for long. */
export const isHeldElsewhere = async (folder: string): Promise<boolean> => isForeign(await readLock(folder));

export async function checkLock(folder: string): Promise<LockState> {
  const lock = await readLock(folder);
  if (!lock) return { ok: true };
  const age = Math.max(0, Date.now() - Date.parse(lock.ts ?? ''));
  if (!(age <= LOCK_STALE_MS)) return { ok: true, stale: lock };
  if (isOwn(lock)) return { ok: true, own: true };
  return hasEnded(lock) ? { ok: true, stale: lock } : { ok: false, conflict: lock, ageSeconds: Math.round(age / 1000) };
}

/** What this copy has locked. Whoever takes a folder over from it may leave again, and then the lock is taken anew. */
const held = new Set<string>();

/** Takes or refreshes a lock; answers false when somebody else has it, and fails when it can't be written. */
export async function acquireLock(folder: string, { force = false } = {}): Promise<boolean> {
  const path = lockPath(folder);
  const record: LockRecord = { pid: process.pid, ts: new Date().toISOString(), host: HOST };
  const text = JSON.stringify(record, null, 2);
  const lock = await readLock(folder);
  try {
    if (force || (lock && (isOwn(lock) || hasEnded(lock)))) await atomicWrite(path, text);
    // Of two copies that race for a free folder only one can create the file.
    else await writeFlushed(path, text);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
  held.add(folderKey(folder));
  return true;
}

export async function releaseLock(folder: string): Promise<void> {
  held.delete(folderKey(folder));
  const lock = await readLock(folder);
  if (lock && isOwn(lock)) await rm(lockPath(folder), { force: true }).catch(() => undefined);
}

/** Keeps a folder from being written while another running copy has it. */
export async function refuseForeignLock(folder: string, before: 'saving' | 'restoring'): Promise<void> {
  const lock = await readLock(folder);
  const isLost = held.has(folderKey(folder)) && !(lock && isOwn(lock));
  if (isForeign(lock) || (isLost && !(await acquireLock(folder)) && (await isHeldElsewhere(folder)))) {
    throw new Error(`Project lock belongs to another instance. Reopen the project before ${before}.`);
  }
}
