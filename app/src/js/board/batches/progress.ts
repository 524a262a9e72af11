import { html } from '../../../../core/escape.ts';
import type { BatchProgress, Bought } from '../../../../generation/types.ts';
import type { Listed } from '../../../../jobs/jobs.ts';
import { api } from '../../common/api.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { isBatch } from '../../common/underWay.ts';
import type { Making } from '../drawing/index.ts';
import { bringHome } from '../homeless.ts';
import { reloadProjectFromDisk } from '../persistence/index.ts';
import { showResults } from '../persistence/throughMain.ts';

/**
 * One line below the board tells how far a batch is, and the board goes on above it. Of stills and clips, which may be made
 * side by side, it stays with those it began with; the others are listed with all that is under way.
 */

const panel = document.createElement('aside');
panel.id = 'batch-progress';
panel.hidden = true;
panel.setAttribute('aria-label', 'Batch generation');
panel.innerHTML = html`
  <strong>⟳ BATCH GENERATION</strong>
  <progress id="bp-fill" max="1"></progress>
  <span id="bp-current" role="status"></span>
  <span id="bp-count"></span>
  <button class="button danger" id="bp-cancel" data-click="cancelBatchGen" data-tip="Stop after the current shot finishes">✕ CANCEL</button>
  <button class="button" id="bp-results" data-click="openOfferedResults">RESULTS</button>`.toString();
// Before the board: the Tab key would otherwise have to pass every card.
byId('app').before(panel);

const cancel = byId<HTMLButtonElement>('bp-cancel');

function show(current: string, isOver: boolean): void {
  panel.hidden = false;
  panel.classList.toggle('over', isOver);
  byId('bp-current').textContent = current;
}

let followed: Making | undefined;

export function showBatch(making: Making, place: number, total: number, current: string): void {
  followed = making;
  show(current, false);
  byId<HTMLProgressElement>('bp-fill').value = total ? place / total : 0;
  byId('bp-count').textContent = `${place} / ${total}`;
}

/** Whether it is shown here. */
export const isFollowed = (job: Listed): boolean => isBatch(job) && job.what === followed;

/** Reading a long film takes a moment: results that follow each other closely come to the board together. */
const SHOW_EVERY_MS = 3000;
let shownAt = 0;
let showing: ReturnType<typeof setTimeout> | undefined;

function showSoon(): void {
  const later = Math.max(0, shownAt + SHOW_EVERY_MS - performance.now());
  showing ??= setTimeout(() => {
    showing = undefined;
    shownAt = performance.now();
    void showResults();
  }, later);
}

let atWork = '';

function goOnTo(shotId: string): void {
  // What was made for the shot before is in the film by now.
  if (atWork && atWork !== shotId) showSoon();
  atWork = shotId;
}

export function hideBatch(): void {
  followed = undefined;
  panel.hidden = true;
  cancel.disabled = false;
  cancel.textContent = '✕ CANCEL';
  goOnTo('');
}

let openResults = (): void => undefined;

/** Leaves word of the results for somebody who is busy with the board. */
export function offerResults(words: string, open: () => void): void {
  openResults = open;
  show(words, true);
}

function openOfferedResults(): void {
  panel.hidden = true;
  openResults();
}

/** Somebody else may have deleted the shot, which the board doesn't know before it has read the film. */
async function bringBack(shotId: string, bought: Bought): Promise<void> {
  await reloadProjectFromDisk();
  bringHome(shotId, bought);
}

const follow = (making: Making) => (progress: BatchProgress): void => {
  if ('results' in progress) return making === followed ? hideBatch() : undefined;
  const { shotId, shotCode, phase, current = 0, total = 0 } = progress;
  goOnTo(shotId);
  if (progress.bought) void bringBack(shotId, progress.bought);
  if (making === (followed ?? making)) showBatch(making, current, total, `${shotCode || shotId}: ${phase}`);
};
api.onBatchProgress(follow('still'));
api.onVideoBatchProgress(follow('clip'));
api.onBoughtForGone(({ shotId, bought }) => void bringBack(shotId, bought));

async function cancelBatchGen(): Promise<void> {
  cancel.disabled = true;
  cancel.textContent = '■ CANCELLING…';
  toast('CANCELLING — finishing current shot…');
  await (followed === 'clip' ? api.cancelVideoBatch() : api.cancelBatch());
}

publish({ cancelBatchGen, openOfferedResults });
