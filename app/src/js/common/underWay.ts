import { signal } from '../../../core/signal.ts';
import type { Ended, Listed } from '../../../jobs/jobs.ts';
import { api } from './api.ts';
import { friendlyGenError } from './failures.ts';
import { ask } from './questions.ts';
import { toast } from './toast.ts';

/**
 * What is being made for the open film, whoever has ordered it. It goes on when its page is left, and whichever page is
 * there at its end tells about it.
 */

const READING_MS = 12_000;

const NAMES: Readonly<Record<Listed['what'], string>> = Object.freeze({
  still: 'IMAGE', clip: 'VIDEO', angles: 'COVERAGE ANGLES', sheet: 'SHEET', voices: 'VOICE-OVERS', film: 'FILM',
});

/** Many stills or clips, of which one is made at a time. */
export const isBatch = ({ what, total }: Listed): boolean => total !== undefined && (what === 'still' || what === 'clip');

export const nameOf = (job: Listed): string => NAMES[job.what] + (isBatch(job) ? 'S' : '');

let listed: readonly Listed[] = [];
let isTold = false;

export const underWay = (): readonly Listed[] => listed;
export const workChanged = signal();

function take(now: readonly Listed[]): void {
  listed = now;
  workChanged.tell();
}

function wordsOn(end: Ended): string {
  const name = nameOf(end);
  if (end.error) return `✕ ${name} FAILED — ${friendlyGenError(end.error)}`;
  return [end.isStopping ? `■ ${name} STOPPED` : `✓ ${name} FINISHED`, ...end.notices].join('\n');
}

api.onJobsChanged(({ now, ended }) => {
  isTold = true;
  take(now);
  if (ended) toast(wordsOn(ended), READING_MS);
});
// What has changed since the question is newer than its answer.
api.jobsNow().then((now) => isTold || take(now), () => undefined);

export async function stopJob(id: string): Promise<void> {
  const answer = await api.stopJob(id);
  if (!answer.ok) toast(answer.error);
}

/** For whoever asks for another result while one is made. */
export async function offerToStop(job: Listed, of: string): Promise<void> {
  if (isBatch(job)) return toast('A batch is already running — wait for it to finish');
  const stops = await ask({ title: `${of} is being generated`, message: 'It may be billed all the same.', yes: 'Cancel generation', no: 'Let it finish', danger: true });
  if (stops) await stopJob(job.id);
}
