/*
 * Drives stepwise work to its result in slices of about 8 ms, giving the event loop a turn between
 * them.
 */
import { setImmediate as otherRequests } from 'node:timers/promises';
import type { Steps } from '../../core/steps.ts';

const SLICE_MS = 8;

/** Runs long work without holding up other requests. */
export async function inSlices<Result>(steps: Steps<Result>): Promise<Result> {
  let until = performance.now() + SLICE_MS;
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
    // The clock is read only between steps, so one long step overruns its slice.
    if (performance.now() < until) continue;
    await otherRequests();
    until = performance.now() + SLICE_MS;
  }
}
