import { CANCELLED } from '../../../../core/answers.ts';
import type { Arrival, ForShot, Homeless } from '../../../../generation/types.ts';
import { friendlyGenError, isTaken } from '../../common/failures.ts';
import { theLookOf } from '../../common/film/asked.ts';
import { callOperation } from '../../common/operations.ts';
import { tellUntilRead } from '../../common/toast.ts';
import type { Sheet } from '../sheets/frame.ts';
import { S } from '../state.ts';
import { T } from '../texts/index.ts';
import { isBusy, tellFailure, toast, whileBusy } from '../work.ts';
import { writeThroughMain } from '../writing/steps.ts';

/** How a sheet's entries are saved, and what it is for is made. */

/** Writes what a sheet holds. What can't be written stays in the open sheet, and the user knows why. */
export const written = (write: () => Promise<boolean>): Promise<boolean> => whileBusy('Speichere …', write);

/**
 * Writes what a sheet holds before it is paid for. What others have changed there meanwhile has to be read first, and
 * what was typed while it was written is not in the film yet.
 */
export async function settledFor({ data }: Sheet<{ opened: object }>, write: () => Promise<boolean>): Promise<boolean> {
  const seen = { ...data };
  if (!(await written(write))) return false;
  const isSame = Object.keys(data.opened).every((key) => data[key as 'opened'] === seen[key as 'opened']);
  if (!isSame) toast('Hier hat sich inzwischen etwas geändert — bitte noch einmal ansehen. Bestellt ist nichts.');
  return isSame;
}

export async function saveSheet(sheet: Sheet | undefined, write: () => Promise<boolean>): Promise<void> {
  if (!sheet) return;
  if (isBusy()) return;
  if (!(await written(write))) return;
  sheet.close();
  toast('Gesichert.');
}

type Piece = {
  kind: 'image' | 'video';
  shotId: string;
  /** What the service is told in words; it may quote them when it refuses. */
  words: string;
  doing: string;
  order(): Promise<ForShot<{ ok: true } & Arrival & Homeless>>;
  done: string;
  failed: string;
};

/** Orders a still or a clip for one shot. */
export async function makeOne({ kind, shotId, words, doing, order, done, failed }: Piece): Promise<void> {
  const run = () => writeThroughMain(kind === 'image' ? 'Bild erzeugt' : 'Clip erzeugt', theLookOf(shotId), order);
  const answer = await whileBusy(doing, run, { kind, shotId });
  if (!answer.ok) {
    const reason = answer.error ? friendlyGenError(answer.error, words) : failed;
    if (isTaken(answer.error)) return void tellUntilRead(T(`⚠ ${reason}`));
    return answer.error === CANCELLED ? toast(reason) : tellFailure(reason);
  }
  // Paid for and on disk, but not in the film: it must not look finished, or it is bought again.
  if (answer.persistWarning) return void tellUntilRead(T(`⚠ ${answer.persistWarning}`));
  const { isVersion, letGo = [], isUnmatched } = answer;
  toast([
    T(done),
    isVersion && T('Der Shot hat inzwischen etwas anderes bekommen. Das neue liegt bei seinen Versionen.'),
    letGo.includes('clip') && T('Der Clip gehörte zum alten Bild und liegt jetzt bei den Versionen.'),
    letGo.includes('last frame') && T('Das Endbild gehörte zum alten Bild und liegt jetzt bei den Versionen.'),
    isUnmatched && T('Der Farbabgleich war am alten Bild gemessen und ist mit ihm weg.'),
  ].filter(Boolean).join('\n'));
}

export function setUpFirst(): void {
  callOperation('openSetupSheet');
  // Not every service that makes stills makes clips.
  toast(S.models.length ? 'Clips brauchen einen Schlüssel von Atlas Cloud oder kie.' : 'Noch kein Schlüssel hinterlegt — ich mache die Einrichtung auf.');
}
