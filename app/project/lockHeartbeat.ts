import { acquireLock } from './projectFile/index.ts';

const BEAT_MS = 30_000;
const WARN_AFTER = 3;

/** Keeps the lock of the open film fresh, and warns when that fails again and again. */
export function createHeartbeat(warn: (folder: string) => void) {
  let timer: NodeJS.Timeout | undefined;

  const stopLockHeartbeat = (): void => clearInterval(timer);

  function startLockHeartbeat(folder: string): void {
    stopLockHeartbeat();
    let failures = 0;
    const beat = async (): Promise<void> => {
      failures = (await acquireLock(folder).catch(() => false)) ? 0 : failures + 1;
      if (failures === WARN_AFTER) warn(folder);
    };
    timer = setInterval(() => void beat(), BEAT_MS).unref();
  }

  return { startLockHeartbeat, stopLockHeartbeat };
}
