import { readFile, rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { isDict, textOrEmpty } from '../../core/values.ts';
import { atomicWrite, writeFlushed } from '../../files/atomicWrite.ts';
import { ifThere } from '../../files/ifThere.ts';

/**
 * The file that says which running copy of the studio may write a project. Reading is free to all.
 */

const LOCK_FILE = '.zemro-lock';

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

async function readLock(folder: string): Promise<LockRecord | undefined> {
  try {
    const text = await ifThere(readFile(lockPath(folder), 'utf8'));
    if (text === undefined) return undefined;
    const lock: unknown = JSON.parse(text);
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

/** Whether another running copy has the folder, even one that has not refreshed its lock for long. */
export async function isHeldElsewhere(folder: string): Promise<boolean> {
  const lock = await readLock(folder);
  return lock !== undefined && lock !== UNREADABLE && !isOwn(lock);
}

export async function checkLock(folder: string): Promise<LockState> {
  const lock = await readLock(folder);
  if (!lock) return { ok: true };
  const age = Math.max(0, Date.now() - Date.parse(lock.ts ?? ''));
  if (!(age <= LOCK_STALE_MS)) return { ok: true, stale: lock };
  return isOwn(lock) ? { ok: true, own: true } : { ok: false, conflict: lock, ageSeconds: Math.round(age / 1000) };
}

export async function acquireLock(folder: string, { force = false } = {}): Promise<boolean> {
  const path = lockPath(folder);
  const record: LockRecord = { pid: process.pid, ts: new Date().toISOString(), host: HOST };
  const text = JSON.stringify(record, null, 2);
  try {
    const lock = await readLock(folder);
    if (force || (lock && isOwn(lock))) await atomicWrite(path, text, `${path}.${process.pid}.tmp`);
    // Of two copies that race for a free folder only one can create the file.
    else await writeFlushed(path, text, 'wx');
    return true;
  } catch {
    return false;
  }
}

export async function releaseLock(folder: string): Promise<void> {
  const lock = await readLock(folder);
  if (lock && isOwn(lock)) await rm(lockPath(folder), { force: true }).catch(() => undefined);
}

export async function refuseForeignLock(folder: string, before: 'saving' | 'restoring'): Promise<void> {
  if (await isHeldElsewhere(folder)) {
    throw new Error(`Project lock belongs to another instance. Reopen the project before ${before}.`);
  }
}
