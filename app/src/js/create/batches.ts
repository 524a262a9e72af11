import { someOf } from '../../../core/count.ts';
import type { BatchAnswer, BatchResults, ClipBatch, StillBatch } from '../../../generation/types.ts';
import { api } from '../common/api.ts';
import { failuresByReason, friendlyGenError, isTaken } from '../common/failures.ts';
import { theLookOf } from '../common/film/asked.ts';
import { callOperation } from '../common/operations.ts';
import { tellUntilRead } from '../common/toast.ts';
import { codeOf } from './naming.ts';
import { T } from './texts/index.ts';
import { isBusy, tellFailure, toast, whileBusy } from './work.ts';
import { writeThroughMain } from './writing/steps.ts';

/** Stills or clips for many shots at once: the one place from which the desk orders them. */

function countsOf({ success: { length: done }, failed: { length: failed }, cancelled }: BatchResults): string {
  if (failed) return cancelled ? `${done} fertig, ${failed} fehlgeschlagen (abgebrochen).` : `${done} fertig, ${failed} fehlgeschlagen.`;
  return cancelled ? `${done} fertig (abgebrochen).` : `${done} fertig.`;
}

const named = (shots: readonly { shotId: string; code?: string }[]): string =>
  someOf(shots.map(({ shotId, code = '?' }) => codeOf(shotId) || code));

function wordsOn(results: BatchResults, ordered: number): string {
  const { success, failed, leftOut: { length: leftOut }, endedBy } = results;
  const notBegun = ordered - success.length - failed.length - leftOut;
  const gone = (what: 'clip' | 'last frame'): number => success.filter(({ letGo }) => letGo?.includes(what)).length;
  const [clips, ends] = [gone('clip'), gone('last frame')];
  const unmatched = success.filter(({ isUnmatched }) => isUnmatched);
  const reasons = failuresByReason(failed.filter(({ file }) => !file), ({ error }) => friendlyGenError(error));
  return [
    (failed.length ? '⚠ ' : '') + T(countsOf(results)),
    ...reasons.map(({ error, shots }) => `${named(shots)}: ${error}`),
    clips > 0 && clips + T(' Clip(s) gehörten zu alten Bildern und liegen jetzt bei den Versionen.'),
    ends > 0 && ends + T(' Endbild(er) gehörten zu alten Bildern und liegen jetzt bei den Versionen.'),
    unmatched.length > 0 && T('Farbabgleich weg, weil am alten Bild gemessen: ') + named(unmatched),
    leftOut > 0 && leftOut + T(' ausgelassen: gelöscht oder inzwischen mit neuem Bild.'),
    notBegun > 0 && notBegun + (endedBy ? `${T(' nicht begonnen:')} ${friendlyGenError(endedBy)}` : T(' nicht begonnen.')),
  ].filter(Boolean).join('\n');
}

type Order = { kind: 'img'; batch: StillBatch } | { kind: 'vid'; batch: ClipBatch };

export async function sbGenRun(order: Order): Promise<void> {
  const { length } = order.batch.shots;
  if (!length || isBusy()) return;
  const isStills = order.kind === 'img';
  const ask = (): Promise<BatchAnswer> => (order.kind === 'img' ? api.generateBatch(order.batch) : api.generateVideoBatch(order.batch));
  const asked = theLookOf(...order.batch.shots.map(({ id }) => id));
  const run = () => writeThroughMain(isStills ? 'Bilder erzeugt' : 'Clips erzeugt', asked, ask);
  const doing = isStills ? `${length} Bilder werden erzeugt …` : `${length} Clips werden erzeugt …`;
  const answer = await whileBusy(doing, run, { kind: isStills ? 'imgbatch' : 'vidbatch', total: length });
  if (!answer.ok) return tellFailure(answer.error ? friendlyGenError(answer.error) : 'Der Stapel ist fehlgeschlagen.');
  const { success, failed, leftOut } = answer.results;
  if (failed.length) console.error('[create] batch failures', failed);
  const tell = failed.some(({ error }) => isTaken(error)) ? tellUntilRead : toast;
  tell(wordsOn(answer.results, length));
  // Paid for, and on disk, but not in the film.
  const lost = failed.flatMap(({ file, error }) => (file ? [T(`⚠ ${error}`)] : []));
  if (lost.length) tellUntilRead(lost.join('\n'));
  // Whoever orders again wants what is lacking.
  const made = [...success, ...leftOut, ...failed.filter(({ file }) => file)];
  callOperation('sbDeselect', made.map(({ shotId }) => shotId));
}
