import { answering, isRefusal, refuse, type Refusal } from '../../../../core/answers.ts';
import type { Asked, Brought } from '../../common/film/asked.ts';
import { rememberDone } from '../history.ts';
import { board } from '../state.ts';
import { noteBatch } from './batchWork.ts';
import { boardNow } from './boardNow.ts';
import { areOthersAtWork, flushPendingSave, reloadProjectFromDisk, reloadSoon, saveAll, tellNotRefreshed } from './saving.ts';

/**
 * The page's side of everything that the main process writes into the open film. Each takes the
 * request, and answers what it answered. A refusal also tells why the request was never made.
 */

const BUSY = 'A batch is already running — wait for it to finish.';

/** What was written may be paid for, so it is looked for also when the request failed. */
async function takeOver(): Promise<void> {
  const merged = await reloadProjectFromDisk();
  if (!merged.ok) tellNotRefreshed(merged.error);
}

/**
 * For a single piece of work: the film is on disk before, and the work on the board after it, as one step that can be
 * undone. `asked` tells what of the film is meant. A batch may go on meanwhile: what must not be made twice at a time, the
 * main process refuses.
 */
export async function writeThroughMain<T extends object>(action: string, asked: Asked, ask: () => Promise<T>): Promise<T | Refusal> {
  const saved = await saveAll();
  if (!saved.ok) return saved;
  const answer = await answering(ask);
  // The user may have worked on since the click.
  const before = boardNow();
  await takeOver();
  if (!isRefusal(answer)) rememberDone(action, asked(boardNow(), before, JSON.stringify(answer)));
  return answer;
}

/**
 * For work that writes shot after shot while the user goes on, and that no other paid work may disturb. What it has
 * `brought` to its shots by its end, whichever that is, is one step that can be undone.
 */
export async function duringBatch<T extends object>(action: string, brought: Brought, ask: () => Promise<T>): Promise<T | Refusal> {
  const saved = await flushPendingSave('starting another');
  if (!saved.ok) return saved;
  // Two may have waited for the same save.
  if (areOthersAtWork()) return refuse(BUSY);
  board.batchInFlight = true;
  const rememberBatch = noteBatch(action, brought);
  const answer = await answering(ask);
  await takeOver();
  rememberBatch(JSON.stringify(answer));
  board.batchInFlight = false;
  return answer;
}

/** Told by running work whenever a result is in the film: the card shows it at once. */
export const showResults = async (): Promise<void> => void (await reloadSoon());
