import { combineGrades, keptGrade } from '../../../../film/looks/gradeBake.ts';
import type { Grade } from '../../../../project/records.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { edit } from '../edit.ts';
import { findShot } from '../lookups.ts';
import { selectedShots } from '../selection/index.ts';
import { board, type BoardShot } from '../state.ts';

/** One grade at hand for other shots, as long as the board is open. */

let copied: Grade | undefined;

export function copyGrade(grade: Grade): void {
  copied = structuredClone(grade);
  toast('GRADE COPIED');
}

export const hasGradeClipboard = (): boolean => copied !== undefined;

/** The grade that was copied; tells the user when there is none. */
export function copiedGrade(): Grade | undefined {
  if (!copied) toast('Nothing copied yet');
  return copied && structuredClone(copied);
}

/** A shot's grade without that of the film. */
export const ownGrade = ({ grade }: BoardShot): Grade => ({ ...combineGrades(), ...structuredClone(grade) });

/** Gives shots a grade as one step. */
export const gradeShots = (action: string, shots: readonly BoardShot[], grade: Grade): void =>
  edit(action, () => {
    for (const shot of shots) shot.grade = keptGrade(grade);
  });

function copyShotGrade(shotId: string): void {
  const shot = findShot(shotId);
  if (shot) copyGrade(ownGrade(shot));
}

/** On a selected shot it means all that are selected. */
function pasteShotGrade(shotId: string): void {
  const grade = copiedGrade();
  const shot = findShot(shotId);
  if (!grade || !shot) return;
  const shots = board.selection.has(shotId) ? selectedShots() : [shot];
  gradeShots('Paste grade', shots, grade);
  toast(`✓ Grade pasted to ${shots.length} shot(s)`);
}

publish({ copyShotGrade, pasteShotGrade });
