import { readNumber, valueAt } from '../core/values.ts';
import { isTransientApiError, stopped } from './failures.ts';
import type { ModelWeb } from './types.ts';

type Retrying = {
  attempts?: number;
  baseMs?: number;
  signal?: AbortSignal;
  /** Called before each wait with the number of the attempt that failed. */
  onRetry?: (failed: { attempt: number; attempts: number; delay: number; error: unknown }) => void;
};

const LONGEST_WAIT_MS = 8_000;

/** What a busy service asks for, as long as a user would wait that long. */
function askedWait(error: unknown): number {
  const ms = readNumber(valueAt(error, 'retryAfter') ?? 0) * 1000;
  return ms < 60_000 ? ms : 0;
}

/** Runs a paid call, and again while its failure may pass. What was stopped is never asked, and paid, again. */
export async function withApiRetry<T>(
  { wait }: Pick<ModelWeb, 'wait'>,
  work: () => Promise<T>,
  { attempts = 4, baseMs = 1000, signal, onRetry }: Retrying = {},
): Promise<T> {
  for (let attempt = 1; ; attempt += 1) {
    if (signal?.aborted) throw stopped();
    try {
      return await work();
    } catch (error) {
      if (signal?.aborted) throw stopped();
      if (attempt >= attempts || !isTransientApiError(error)) throw error;
      const delay = Math.max(Math.min(baseMs * 2 ** (attempt - 1), LONGEST_WAIT_MS), askedWait(error));
      try {
        onRetry?.({ attempt, attempts, delay, error });
      } catch (fault) {
        // Whoever only watches must not end a call that is paid for.
        console.warn('[ai]', fault);
      }
      await wait(delay, signal).catch((reason: unknown) => {
        throw signal?.aborted ? stopped() : reason;
      });
    }
  }
}
