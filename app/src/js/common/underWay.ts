import { html, type Markup } from '../../../core/escape.ts';
import { signal } from '../../../core/signal.ts';
import type { Ended, Listed } from '../../../jobs/jobs.ts';
import { api } from './api.ts';
import { friendlyGenError, isTaken } from './failures.ts';
import { publish } from './operations.ts';
import { ask } from './questions.ts';
import { tellUntilRead, toast } from './toast.ts';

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

type Words = {
  nameOf(job: Listed): string;
  outcomes: Readonly<Record<Outcome, string>>;
  /** Only a page that shows the film can tell. */
  codeOf(shotId: string): string;
};
let words: Words = { nameOf, outcomes: OUTCOMES, codeOf: () => '' };

/** How a page speaks of work, where that is otherwise. */
export const speakOfWork = (own: Partial<Words>): void => void (words = { ...words, ...own });

const codeOf = ({ shotId }: Listed): string => (shotId ? words.codeOf(shotId) : '');

/** Of a long film hundreds may have failed, mostly for one reason. */
const MOST_NOTICES = 5;

function wordsOn(end: Ended): string {
  const outcome = outcomeOf(end);
  // Of many pieces the last one alone would be named.
  const code = isBatch(end) || end.what === 'voices' ? '' : codeOf(end);
  const headline = [MARKS[outcome], words.nameOf(end), code, words.outcomes[outcome]].filter(Boolean).join(' ');
  if (end.error) return `${headline} — ${friendlyGenError(end.error)}`;
  const rest = end.notices.length - MOST_NOTICES;
  return [headline, ...end.notices.slice(0, MOST_NOTICES), ...(rest > 0 ? [`… + ${rest}`] : [])].join('\n');
}

api.onJobsChanged(({ now, ended }) => {
  isTold = true;
  take(now);
  if (!ended) return;
  const tell = [ended.error ?? '', ...ended.notices].some(isTaken) ? tellUntilRead : toast;
  tell(wordsOn(ended), READING_MS);
});
// What has changed since the question is newer than its answer.
api.jobsNow().then((now) => isTold || take(now), () => undefined);

/** Of a batch or a film, how much is at its turn. */
const placeOf = ({ current, total }: Listed): string => (current && total ? `${current} of ${total}` : '');

function stopTip({ what, stop }: Listed): string {
  if (stop !== 'now') return 'What is being made now comes to its end';
  return what === 'film' ? '' : 'It may be billed all the same';
}

/** One piece of work with the way to stop it. */
export const workLine = (job: Listed): Markup => html`
  <span class="work-line"><b>${nameOf(job)}</b> ${[codeOf(job), placeOf(job)].filter(Boolean).join(' · ')}
    ${job.stop && html`<button class="button danger" data-click="stopJob" data-a0="s:${job.id}"
      data-tip="${stopTip(job)}"
      ${job.isStopping && 'disabled'}>${job.isStopping ? 'STOPPING…' : 'STOP'}</button>`}</span>`;

export async function stopJob(id: string): Promise<void> {
  const answer = await api.stopJob(id);
  if (!answer.ok) toast(answer.error);
}

/** For whoever asks for another result while one is made. */
export async function offerToStop(job: Listed): Promise<void> {
  if (isBatch(job)) return toast('A batch is already running — wait for it to finish');
  const stops = await ask({ title: `${codeOf(job)} is being generated`, message: 'It may be billed all the same.', yes: 'Cancel generation', no: 'Let it finish', danger: true });
  if (stops) await stopJob(job.id);
}

publish({ stopJob });
