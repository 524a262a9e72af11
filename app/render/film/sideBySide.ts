import { setMaxListeners } from 'node:events';
import { availableParallelism, freemem } from 'node:os';
import { limited } from '../../core/limited.ts';

/** What a pass takes for each point of its picture, generously. */
const BYTES_PER_POINT = 130;

/** How many passes run at once: one for each core, in half of the memory that is free. */
export const passesAtOnce = ({ width, height }: { width: number; height: number }): number =>
  Math.max(1, Math.min(availableParallelism(), Math.floor(freemem() / 2 / (width * height * BYTES_PER_POINT))));

/** Runs work side by side. The first failure ends the rest, and is told once nothing runs any more. */
export async function sideBySide(
  work: readonly ((signal: AbortSignal) => Promise<unknown>)[],
  most: number,
  signal: AbortSignal,
): Promise<void> {
  const inTurn = limited(most);
  const ending = new AbortController();
  const either = AbortSignal.any([signal, ending.signal]);
  // Each pass listens.
  setMaxListeners(0, either);
  const failures: unknown[] = [];
  await Promise.all(
    work.map((piece) =>
      inTurn(async () => {
        either.throwIfAborted();
        await piece(either);
      }).catch((error: unknown) => {
        failures.push(error);
        ending.abort(error);
      }),
    ),
  );
  if (failures.length) throw failures[0];
}
