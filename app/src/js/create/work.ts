import { answering, isRefusal, type Refusal } from '../../../core/answers.ts';
import { signal } from '../../../core/signal.ts';
import type { Listed } from '../../../jobs/jobs.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { publish } from '../common/operations.ts';
import { clearNotice, notice } from '../common/toast.ts';
import { stopJob, underWay, workChanged } from '../common/underWay.ts';
import { stopReading } from './newFilm/reading.ts';
import { S } from './state.ts';
import { T } from './texts/index.ts';

/** The one piece of work the desk does at a time, its bar, and the notices of the desk. */

export const BUSY = 'Erst fertig werden oder abbrechen — es läuft gerade etwas.';

const READING_MS = 4200;
/** What is missing in the film: whoever has waited minutes for it may look elsewhere when it comes. */
const WARNING_MS = 60_000;

export const toast = (message: string): void => notice(T(message), message.startsWith('⚠') ? WARNING_MS : READING_MS);

/** Why work has failed. Whoever has waited minutes for it may look elsewhere when it ends. */
export const tellFailure = (reason: string): void => toast(reason.startsWith('⚠') ? reason : `⚠ ${T(reason)}`);

/** Whether something is running that has to end first, which the user is told. */
export function isBusy(): boolean {
  if (S.busy) toast(BUSY);
  return S.busy;
}

const STOPPING = 'Wird abgebrochen …';

/** Work that can be stopped, and how. */
const WORK_STOP = {
  imgbatch: () => api.cancelBatch(),
  vidbatch: () => api.cancelVideoBatch(),
  image: (shotId: string) => api.cancelImage(shotId),
  video: (shotId: string) => api.cancelVideo(shotId),
  charsheet: () => api.cancelCharacterSheet(),
  film: () => api.cancelFinalCut(),
  script: () => Promise.resolve({ ok: stopReading() }),
} satisfies Record<string, (shotId: string) => Promise<{ ok: boolean; error?: string }>>;

export type WorkKind = keyof typeof WORK_STOP;

type Work = {
  kind?: WorkKind;
  isStopping?: boolean;
  /** How many pieces it has; 0 when nobody knows. */
  total: number;
  /** The shot it was begun for: the selection may move on. */
  shotId: string;
};

let work: Work = { total: 0, shotId: '' };

/** For what waits until the desk is free. */
export const workDone = signal();

/** What is told while work is being stopped stays until its end. */
const tellsWork = (): boolean => S.busy && !work.isStopping;

function showProgress(done: number, count: string, isKnown = work.total > 0): void {
  byId('work').classList.toggle('idle', !isKnown);
  byId('work-count').textContent = count;
  byId('work-fill').style.width = `${done}%`;
}

/** A piece is done once the next one begins. */
function showStep(current = 0, total = 0): void {
  const done = total ? Math.round(((current - 1) / total) * 100) : 0;
  showProgress(Math.min(100, Math.max(0, done)), total ? `${current} / ${total}` : '', total > 0);
}

const OTHERS: Readonly<Record<Listed['what'], string>> = Object.freeze({
  still: 'Ein Bild entsteht …',
  clip: 'Ein Clip entsteht …',
  angles: 'Weitere Kameraperspektiven entstehen …',
  sheet: 'Ein Figuren- oder Ortsblatt entsteht …',
  voices: 'Stimmen werden gesprochen …',
  film: 'Der Film wird ausgegeben …',
});

function offerStop(isOffered: boolean, isStopping = false): void {
  byId('work-stop').hidden = !isOffered;
  byId<HTMLButtonElement>('work-stop').disabled = isStopping;
}

/** The bar has room for one piece of work, and stays with it to its end unless its user goes on to the next. */
let shown = '';
const otherWork = (): Listed | undefined => underWay().find(({ id }) => id === shown) ?? underWay()[0];

function offerNext(others: number): void {
  byId('work-more').hidden = others < 1;
  byId('work-more').textContent = `+${others}`;
}

function showNextWork(): void {
  const jobs = underWay();
  shown = jobs[(jobs.findIndex(({ id }) => id === shown) + 1) % jobs.length]?.id ?? '';
  showOthers();
}

/** While the desk does nothing itself, its bar tells what else is being made for the film. That keeps nobody from working. */
function showOthers(): void {
  if (S.busy) return;
  const job = otherWork();
  byId('work').hidden = !job;
  if (!job) return;
  shown = job.id;
  const { what, current, total, stop, isStopping } = job;
  byId('work-text').textContent = isStopping ? STOPPING : OTHERS[what];
  offerStop(stop !== undefined, isStopping);
  offerNext(underWay().length - 1);
  showStep(current, total);
}
workChanged.follow(showOthers);

function setBusy(isBusy: boolean): void {
  S.busy = isBusy;
  byId('panel').classList.toggle('busy', isBusy);
  byId('work').hidden = !isBusy;
  offerNext(0);
  showOthers();
}

/** Does a piece of work and tells of it until it has ended, in whichever way. News about it come after that. */
export async function whileBusy<T>(doing: string, task: () => Promise<T>, { kind, total = 0, shotId = '' }: Partial<Work> = {}): Promise<T> {
  work = { kind, total, shotId };
  setBusy(true);
  offerStop(kind !== undefined);
  byId('work-text').textContent = doing;
  showProgress(0, total ? `0 / ${total}` : '');
  try {
    return await task();
  } finally {
    work = { total: 0, shotId: '' };
    setBusy(false);
    clearNotice();
    workDone.tell();
  }
}

/** Which piece is being made now, counted from 1. */
export function workStep(current: number, total = work.total): void {
  if (!tellsWork()) return;
  work.total = total;
  if (total) showStep(current, total);
}

export function workText(text: string): void {
  if (tellsWork() && text) byId('work-text').textContent = text;
}

async function stopWork(): Promise<void> {
  const other = otherWork();
  if (!S.busy) return other && stopJob(other.id);
  const { kind, shotId } = work;
  if (!kind) return toast('Dieser Auftrag lässt sich nicht abbrechen.');
  const begun = work;
  workText(STOPPING);
  work.isStopping = true;
  offerStop(true, true);
  const answer = await answering<{ ok: boolean; error?: string } | Refusal>(() => WORK_STOP[kind](shotId));
  // It may have come to its end meanwhile, and another may have begun.
  if (!isRefusal(answer) || begun !== work) return;
  work.isStopping = false;
  offerStop(true);
  workText('Abbruch nicht möglich.');
  toast(answer.error || 'Der Abbruch hat nicht geklappt.');
}

publish({ showNextWork, stopWork });
