/*
 * Takes the lock of each started folder again every 30 seconds, with one timer per folder key.
 */
import { folderKey } from '../files/folderKey.ts';
import { acquireLock } from './projectFile/index.ts';

const BEAT_MS = 30_000;
const WARN_AFTER = 3;

/** Keeps the lock of each film in hand fresh, and warns when that fails again and again. */
export function createHeartbeat(warn: (folder: string) => void) {
  const timers = new Map<string, NodeJS.Timeout>();

  function stopLockHeartbeat(folder: string): void {
    clearInterval(timers.get(folderKey(folder)));
    timers.delete(folderKey(folder));
  }

  function startLockHeartbeat(folder: string): void {
    // Every new holder starts it again; a timer merely overwritten in the map would beat on.
    stopLockHeartbeat(folder);
    let failures = 0;
    const beat = async (): Promise<void> => {
      failures = (await acquireLock(folder).catch(() => false)) ? 0 : failures + 1;
      // Equality warns once per run of failures, at the third; a success sets the count back.
      if (failures === WARN_AFTER) warn(folder);
    };
    timers.set(folderKey(folder), setInterval(() => void beat(), BEAT_MS).unref());
  }

  return { startLockHeartbeat, stopLockHeartbeat };
}
