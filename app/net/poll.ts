import { CANCELLED, messageOf } from '../core/answers.ts';
import { textOrEmpty, valueAt } from '../core/values.ts';
import { quoted, type JsonAnswer } from './request.ts';
import type { Run, Web } from './web.ts';

export const POLL_INTERVAL_MS = 2000;
export const POLL_MAX_ATTEMPTS = 120;
const POLL_MAX_CONSEC_ERRORS = 8;

type Failure = { transientError: string } | { httpStatus: number };

type Tolerance = {
  /** Opens the messages. */
  label: string;
  signal: AbortSignal;
  intervalMs?: number;
  onRetry?(failure: Failure): void;
};

/** A page, or the way to one, comes from something in between: a network that wants a sign-in, a guard in trouble. */
const isPage = ({ statusCode, body }: JsonAnswer): boolean =>
  (statusCode >= 300 && statusCode <= 399) || (statusCode >= 400 && textOrEmpty(valueAt(body, 'raw')).trimStart().startsWith('<'));

export const isPassing = (answer: JsonAnswer): boolean => {
  const { statusCode } = answer;
  return statusCode === 429 || (statusCode >= 500 && statusCode <= 599) || isPage(answer);
};

/** Asks again what fails for a moment. Only for questions, which cost nothing however often they are asked. */
export async function getWithTolerance(
  { wait }: Pick<Web, 'wait'>,
  doGet: () => Promise<JsonAnswer>,
  { label, signal, intervalMs = POLL_INTERVAL_MS, onRetry }: Tolerance,
): Promise<JsonAnswer> {
  for (let failures = 1; ; failures++) {
    if (signal.aborted) throw new Error(CANCELLED);
    let failure: Failure;
    let told: string;
    try {
      const answer = await doGet();
      const { statusCode: httpStatus, body } = answer;
      if (!isPassing(answer)) return answer;
      failure = { httpStatus };
      told = `HTTP ${httpStatus} after ${failures} retries — ${quoted(body, 200)}`;
    } catch (error) {
      if (signal.aborted) throw new Error(CANCELLED, { cause: error });
      failure = { transientError: messageOf(error) };
      told = `network error after ${failures} retries — ${failure.transientError}`;
    }
    if (failures >= POLL_MAX_CONSEC_ERRORS) throw new Error(`${label} failed: ${told}`);
    onRetry?.(failure);
    await wait(intervalMs, signal);
  }
}

type Job<Result> = {
  /** What the service calls the job. */
  id: string;
  /** Opens the messages of a service that can't be reached. */
  label: string;
  /** Asks once how the job stands; given the signal, a cancel doesn't wait for the answer. */
  ask(signal: AbortSignal): Promise<JsonAnswer>;
  /** The state in the service's word, with the result once there is one. Throws when the job has failed. */
  read(answer: JsonAnswer, waitedMs: number): { status: string; result?: Result };
  /** The message when the job takes longer than anybody waits; it should name the job, which is still paid for. */
  tooLate(seconds: number): string;
  attempts?: number;
  intervalMs?: number;
};

/** Waits for a job at a service. It counts questions, not hours: a computer that slept has not lost its result. */
export async function pollJob<Result>(
  web: Pick<Web, 'wait'>,
  { id, label, ask, read, tooLate, attempts = POLL_MAX_ATTEMPTS, intervalMs = POLL_INTERVAL_MS }: Job<Result>,
  { signal, onProgress }: Run,
): Promise<Result> {
  let asked = 0;
  const askOnce = (): Promise<JsonAnswer> => {
    asked += 1;
    return ask(signal);
  };
  // A service that mostly fails must not keep the user for many times as long.
  for (let attempt = 1; attempt <= attempts && asked < 2 * attempts; attempt++) {
    const tell = (step: Failure | { status: string }): void =>
      onProgress({ phase: 'polling', status: 'retrying', attempt, maxAttempts: attempts, ...step });
    const answer = await getWithTolerance(web, askOnce, { label, signal, intervalMs, onRetry: tell }).catch((error: unknown) => {
      if (signal.aborted) throw error;
      throw new Error(`${messageOf(error)} — the provider may still finish and bill the job ${id}`, { cause: error });
    });
    const { status, result } = read(answer, (asked - 1) * intervalMs);
    tell({ status });
    if (result !== undefined) return result;
    await web.wait(intervalMs, signal);
  }
  throw new Error(tooLate((attempts * intervalMs) / 1000));
}
