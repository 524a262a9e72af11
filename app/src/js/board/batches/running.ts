/*
 * Takes a batch from the dialog that asked for it to the report about it. runBatch turns away a
 * second batch while one is in flight, lets duringBatch do the work, and then has reportOf match
 * the results against the board as it is by then. The progress display is taken away before the
 * answer is looked at, so a failed batch clears it too.
 */
import { CANCELLED, refuse } from '../../../../core/answers.ts';
import type { BatchAnswer, Shown } from '../../../../generation/types.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { isBusy } from '../../common/busy.ts';
import type { Dialog } from '../../common/dialog.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { looksOf } from '../../common/film/asked.ts';
import type { Making } from '../drawing/index.ts';
import { duringBatch } from '../persistence/throughMain.ts';
import { board, openProject } from '../state.ts';
import { friendlyGenError } from '../../common/failures.ts';
import { hideBatch, offerResults, showBatch } from './progress.ts';
import { keepReport, openReport } from './report.ts';
import { reportOf, type Report } from './results.ts';

const STEPS: Readonly<Record<Making, string>> = Object.freeze({ still: 'Generate images', clip: 'Generate videos' });
const NAMES: Readonly<Record<Making, string>> = Object.freeze({ still: 'BATCH', clip: 'VIDEO BATCH' });

/**
 * A cancelled image batch with 3 made and 1 failed reads "■ BATCH CANCELLED — 3 done, 1 failed".
 */
function headline(making: Making, { success, failed, cancelled }: Report): string {
  const failures = failed.length ? `, ${failed.length} failed` : '';
  return cancelled
    ? `■ ${NAMES[making]} CANCELLED — ${success.length} done${failures}`
    : `✓ ${NAMES[making]} DONE — ${success.length} ok${failures}`;
}

/**
 * Puts pictures and videos of a shot in one list, so the same check serves both kinds of batch. It
 * is a snapshot, to be taken after the batch has ended. A deleted shot answers false.
 */
function versionsOnBoard(): (shotId: string, file: string) => boolean {
  const shots = new Map(boardShots(openProject()).map((shot) => [shot.id, [...shot.versions, ...shot.videoVersions]]));
  return (shotId, file) => shots.get(shotId)?.some(({ path }) => path === file) ?? false;
}

/** Has a batch made that was asked for in a dialog, which closes once the film is saved and the work begins. */
export async function runBatch(making: Making, dialog: Dialog, shots: readonly Shown[], ask: () => Promise<BatchAnswer>): Promise<void> {
  if (board.batchInFlight) return toast('A batch is already running — wait for it to finish');
  const work = duringBatch(STEPS[making], looksOf(shots.map(({ id }) => id)), () => {
    // Closing the dialog before the work begins calls the batch off: nothing is ordered, and the
    // refusal ends below without a message.
    if (!dialog.isOpen()) return Promise.resolve(refuse(CANCELLED));
    dialog.close();
    showBatch(making, 0, shots.length, 'Starting…');
    return ask();
  });
  const answer = await working(dialog.element.querySelector('.modal-foot .danger')!, '⏳ SAVING…', work);
  hideBatch();
  if (!answer.ok) return answer.error === CANCELLED ? undefined : toast(`BATCH ERROR: ${friendlyGenError(answer.error)}`);
  const report = reportOf(shots.map(({ id }) => id), answer.results, versionsOnBoard());
  // Has to come before the report is opened or offered, as openReport reads it from there.
  keepReport(making, report);
  const words = headline(making, report);
  toast(words);
  if (isBusy()) offerResults(words, () => openReport(making));
  else openReport(making);
}
