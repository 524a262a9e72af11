import { html, type Markup } from '../../../core/escape.ts';
import { signal } from '../../../core/signal.ts';
import type { Ended, Listed } from '../../../jobs/jobs.ts';
import { api } from './api.ts';
import { friendlyGenError } from './failures.ts';
import { publish } from './operations.ts';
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

const OUTCOMES = { failed: 'FAILED', incomplete: 'ENDED, BUT SOMETHING IS MISSING', stopped: 'STOPPED', finished: 'FINISHED' } as const;
const MARKS = { failed: '✕', incomplete: '⚠', stopped: '■', finished: '✓' } as const;

export type Outcome = keyof typeof OUTCOMES;

function outcomeOf(end: Ended): Outcome {
  if (end.error) return 'failed';
  if (end.isStopping) return 'stopped';
  // Of many pieces those are told that have failed; of one, where it lies.
  const hasFailures = end.notices.length > 0 && (isBatch(end) || end.what === 'voices' || end.what === 'sheet');
  return hasFailures ? 'incomplete' : 'finished';
}

let headline = (end: Ended, outcome: Outcome): string => `${nameOf(end)} ${OUTCOMES[outcome]}`;

/** For a page that speaks another language. */
export const tellEndsBy = (words: typeof headline): void => void (headline = words);

function wordsOn(end: Ended): string {
  const outcome = outcomeOf(end);
  const reason = end.error && ` — ${friendlyGenError(end.error)}`;
  return [`${MARKS[outcome]} ${headline(end, outcome)}${reason ?? ''}`, ...(end.error ? [] : end.notices)].join('\n');
}

api.onJobsChanged(({ now, ended }) => {
  isTold = true;
  take(now);
  if (ended) toast(wordsOn(ended), READING_MS);
});
// What has changed since the question is newer than its answer.
api.jobsNow().then((now) => isTold || take(now), () => undefined);

/** Of a batch or a film, how much is at its turn. */
const placeOf = ({ current, total }: Listed): string => (current && total ? `${current} of ${total}` : '');

/** One piece of work with the way to stop it; `of` tells whose it is. */
export const workLine = (job: Listed, of = ''): Markup => html`
  <span class="work-line"><b>${nameOf(job)}</b> ${[of, placeOf(job)].filter(Boolean).join(' · ')}
    ${job.stop && html`<button class="button danger" data-click="stopJob" data-a0="s:${job.id}"
      data-tip="${job.stop === 'now' ? 'It may be billed all the same' : 'What is being made now comes to its end'}"
      ${job.isStopping && 'disabled'}>${job.isStopping ? 'STOPPING…' : 'STOP'}</button>`}</span>`;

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

publish({ stopJob });
