import promises from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import type { TestContext } from 'node:test';

/** Has every disk tell that it is full, until there is room again. */
export function fullDisk(t: TestContext): { makeRoom(): void } {
  const asking = t.mock.method(promises, 'statfs', async () => ({ blocks: 1000, bsize: 4096, bavail: 3 }));
  const makeRoom = (): void => {
    asking.mock.restore();
    syncBuiltinESMExports();
  };
  syncBuiltinESMExports();
  t.after(makeRoom);
  return { makeRoom };
}
