import { answering, isRefusal, type Refusal } from '../../../core/answers.ts';
import { signal } from '../../../core/signal.ts';
import type { Listed } from '../../../jobs/jobs.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { publish } from '../common/operations.ts';
import { clearNotice, notice, toast as showAlso } from '../common/toast.ts';
import { isBatch, stopJob, underWay, workChanged } from '../common/underWay.ts';
import { stopReading } from './newFilm/reading.ts';
import { S } from './state.ts';
import { T } from './texts/index.ts';

/** The one piece of work the desk does at a time, its bar, and the notices of the desk. */

export const BUSY = 'Erst fertig werden oder abbrechen — es läuft gerade etwas.';

const READING_MS = 4200;
/** What is missing in the film: whoever has waited minutes for it may look elsewhere when it comes. */
const WARNING_MS = 60_000;

export const toast = (message: string): void => notice(T(message), message.startsWith('⚠') ? WARNING_MS : READING_MS);

/** What is to be mended in the film, whatever else is told of the step that brought it up. */
export const tellToMend = (message: string): void => showAlso(T(message), WARNING_MS);

/** Why work has failed. Whoever has waited minutes for it may look elsewhere when it ends. */
export const tellFailure = (reason: string): void => toast(reason.startsWith('⚠') ? reason : `⚠ ${T(reason)}`);

/** Whether something is running that has to end first, which the user is told. */
export function isBusy(): boolean {
  if (S.busy) toast(BUSY);
  return S.busy;
}

const STOPPING = 'Wird abgebrochen …';
const STOP_ANY = 'Den laufenden Auftrag abbrechen';
const STOP_ONE = 'Abbrechen — berechnet wird es vielleicht trotzdem';

/** Work that can be stopped, how, and what it makes, as it is listed with all that is under way. */
const STOPPABLE = {
  imgbatch: { what: 'still', stop: () => api.cancelBatch() },
  vidbatch: { what: 'clip', stop: () => api.cancelVideoBatch() },
  image: { what: 'still', stop: (shotId: string) => api.cancelImage(shotId) },
  video: { what: 'clip', stop: (shotId: string) => api.cancelVideo(shotId) },
  charsheet: { what: 'sheet', stop: () => api.cancelCharacterSheet() },
  film: { what: 'film', stop: () => api.cancelFinalCut() },
  script: { what: '', stop: () => Promise.resolve({ ok: stopReading() }) },
} satisfies Record<string, { what: Listed['what'] | ''; stop(shotId: string): Promise<{ ok: boolean; error?: string }> }>;

export type WorkKind = keyof typeof STOPPABLE;

/** What the bar tells of a piece of work. */
type Told = {
  id: string;
  text: string;
  /** The piece being made, counted from 1, and how many there are; 0 when nobody knows. */
  current?: number;
  total?: number;
  canStop: boolean;
  /** A single order, which its service may have taken by the time it is stopped. */
  isOne: boolean;
  isStopping: boolean;
};

const OWN = 'own';

type Work = Told & {
  kind?: WorkKind;
  /** The shot it was begun for: the selection may move on. */
  shotId: string;
  /** What was listed before it began, and its own place in that list once it has one. */
  earlier: ReadonlySet<string>;
  listedAs?: string;
};

let work: Work | undefined;

/** For what waits until the desk is free. */
export const workDone = signal();

const OTHERS: Readonly<Record<Listed['what'], string>> = Object.freeze({
  still: 'Ein Bild entsteht …',
  clip: 'Ein Clip entsteht …',
  angles: 'Weitere Kameraperspektiven entstehen …',
  sheet: 'Ein Figuren- oder Ortsblatt entsteht …',
  voices: 'Stimmen werden gesprochen …',
  film: 'Der Film wird ausgegeben …',
});

const isOne = (job: Listed): boolean => (job.what === 'still' || job.what === 'clip') && !isBatch(job);

/** What else is being made for the film. That keeps nobody from working. */
function othersWork(): Told[] {
  const jobs = underWay();
  const own = work;
  if (own?.kind) {
    const { what } = STOPPABLE[own.kind];
    own.listedAs ??= jobs.find((job) => job.what === what && !own.earlier.has(job.id))?.id;
  }
  return jobs
    .filter(({ id }) => id !== own?.listedAs)
    .map((job) => ({ ...job, canStop: job.stop !== undefined, isOne: isOne(job), text: job.isStopping ? STOPPING : OTHERS[job.what] }));
}

const allWork = (): Told[] => [...(work ? [work] : []), ...othersWork()];

/** The bar has room for one piece of work, and stays with it to its end unless its user goes on to the next. */
let shown = '';

function showWork(): void {
  const all = allWork();
  const told = all.find(({ id }) => id === shown) ?? all[0];
  byId('work').hidden = !told;
  if (!told) return;
  shown = told.id;
  const { text, current = 0, total = 0, canStop, isStopping, isOne } = told;
  byId('work-text').textContent = text;
  byId('work').classList.toggle('idle', !total);
  byId('work-count').textContent = total ? `${current} / ${total}` : '';
  // A piece is done once the next one begins.
  byId('work-fill').style.width = `${total && Math.min(100, Math.max(0, Math.round(((current - 1) / total) * 100)))}%`;
  byId('work-stop').hidden = !canStop;
  byId('work-stop').dataset.tip = T(isOne ? STOP_ONE : STOP_ANY);
  byId<HTMLButtonElement>('work-stop').disabled = isStopping;
  byId('work-more').hidden = all.length < 2;
  byId('work-more').textContent = `+${all.length - 1}`;
}
workChanged.follow(showWork);

function showNextWork(): void {
  const all = allWork();
  shown = all[(all.findIndex(({ id }) => id === shown) + 1) % all.length]?.id ?? '';
  showWork();
}

function setWork(now: Work | undefined): void {
  work = now;
  S.busy = now !== undefined;
  byId('panel').classList.toggle('busy', S.busy);
  showWork();
}

/** Does a piece of work and tells of it until it has ended, in whichever way. News about it come after that. */
export async function whileBusy<T>(doing: string, task: () => Promise<T>, { kind, total = 0, shotId = '' }: Partial<Work> = {}): Promise<T> {
  const before = shown;
  shown = OWN;
  const earlier = new Set(underWay().map(({ id }) => id));
  const isOne = kind === 'image' || kind === 'video';
  setWork({ id: OWN, text: doing, total, canStop: kind !== undefined, isOne, isStopping: false, kind, shotId, earlier });
  try {
    return await task();
  } finally {
    if (shown === OWN) shown = before;
    setWork(undefined);
    clearNotice();
    workDone.tell();
  }
}

/** Whether this is what the desk is doing; others may be at something of the same kind. */
export const isAtWork = (kind: WorkKind, shotId = ''): boolean => work?.kind === kind && work.shotId === shotId;

/** What is told of the desk's own work. While it is being stopped, that stays until its end. */
function tell(news: Partial<Told>): void {
  if (!work || work.isStopping) return;
  Object.assign(work, news);
  showWork();
}

export const workStep = (current: number, total = work?.total): void => tell({ current, total });
export const workText = (text: string): void => tell({ text });

async function stopWork(): Promise<void> {
  if (shown !== OWN) return stopJob(shown);
  const begun = work;
  if (!begun) return;
  if (!begun.kind) return toast('Dieser Auftrag lässt sich nicht abbrechen.');
  tell({ text: STOPPING, isStopping: true });
  const { stop } = STOPPABLE[begun.kind];
  const answer = await answering<{ ok: boolean; error?: string } | Refusal>(() => stop(begun.shotId));
  // It may have come to its end meanwhile, and another may have begun.
  if (!isRefusal(answer) || begun !== work) return;
  begun.isStopping = false;
  tell({ text: 'Abbruch nicht möglich.' });
  toast(answer.error || 'Der Abbruch hat nicht geklappt.');
}

publish({ showNextWork, stopWork });
