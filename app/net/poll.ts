import { CANCELLED, messageOf } from '../core/answers.ts';
import { textOrEmpty, valueAt } from '../core/values.ts';
import { quoted, type JsonAnswer } from './request.ts';
import { PATIENT_TRIES, pauseAfter, type Run, type Web } from './web.ts';

export const POLL_INTERVAL_MS = 2000;
export const POLL_MAX_ATTEMPTS = 120;

type Failure = { transientError: string } | { httpStatus: number };

type Tolerance = {
  /** Opens the messages. */
  label: string;
  signal: AbortSignal;
  intervalMs?: number;
  /** Whether an answer is no answer yet. */
  isPassing?(answer: JsonAnswer): boolean;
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
  { label, signal, intervalMs = POLL_INTERVAL_MS, isPassing: mayPass = isPassing, onRetry }: Tolerance,
): Promise<JsonAnswer> {
  for (let failures = 1; ; failures++) {
    if (signal.aborted) throw new Error(CANCELLED);
    let failure: Failure;
    let told: string;
    try {
      const answer = await doGet();
      const { statusCode: httpStatus, body } = answer;
      if (!mayPass(answer)) return answer;
      failure = { httpStatus };
      told = `HTTP ${httpStatus} after ${failures} retries — ${quoted(body, 200)}`;
    } catch (error) {
      if (signal.aborted) throw new Error(CANCELLED, { cause: error });
      failure = { transientError: messageOf(error) };
      told = `network error after ${failures} retries — ${failure.transientError}`;
    }
    if (failures >= PATIENT_TRIES) throw new Error(`${label} failed: ${told}`);
    onRetry?.(failure);
    await wait(pauseAfter(failures, intervalMs), signal);
  }
}

/** What a service says of a job that it has given up: there is no result to ask for. */
export const jobFailed = (message: string): Error => Object.assign(new Error(message), { hasFailed: true });
export const hasJobFailed = (error: unknown): boolean => (error as { hasFailed?: boolean } | null)?.hasFailed === true;

type Job<Result> = {
  /** Opens the messages of a service that can't be reached. */
  label: string;
  /** Asks once how the job stands; given the signal, a cancel doesn't wait for the answer. */
  ask(signal: AbortSignal): Promise<JsonAnswer>;
  /** The state in the service's word, with the result once there is one. Throws `jobFailed` when there will be none. */
  read(answer: JsonAnswer, waitedMs: number): { status: string; result?: Result };
  /** The message when the job takes longer than anybody waits; it should name the job, which is still paid for. */
  tooLate(seconds: number): string;
  attempts?: number;
  intervalMs?: number;
};

/** Waits for a job at a service. It sums up its waits and reads no clock: a computer that slept has not lost its result. */
export async function pollJob<Result>(
  web: Pick<Web, 'wait'>,
  { label, ask, read, tooLate, attempts = POLL_MAX_ATTEMPTS, intervalMs = POLL_INTERVAL_MS }: Job<Result>,
  { signal, onProgress }: Run,
): Promise<Result> {
  const patienceMs = attempts * intervalMs;
  let waitedMs = 0;
  const wait: Web['wait'] = (ms) => {
    waitedMs += ms;
    return web.wait(ms, signal);
  };
  // A service that mostly fails must not keep the user for many times as long.
  for (let attempt = 1; attempt <= attempts && waitedMs < 2 * patienceMs; attempt++) {
    const tell = (step: Failure | { status: string }): void =>
      onProgress({ phase: 'polling', status: 'retrying', attempt, maxAttempts: attempts, ...step });
    const answer = await getWithTolerance({ wait }, () => ask(signal), { label, signal, intervalMs, onRetry: tell }).catch((error: unknown) => {
      if (signal.aborted) throw error;
      throw new Error(`${messageOf(error)} — the provider may still finish and bill it`, { cause: error });
    });
    const { status, result } = read(answer, waitedMs);
    tell({ status });
    if (result !== undefined) return result;
    await wait(intervalMs);
  }
  throw new Error(tooLate(patienceMs / 1000));
}
