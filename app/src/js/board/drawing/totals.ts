/*
 * Counts a board's shots and adds up their seconds for the footer. The result is kept in known
 * until invalidateTotals clears it, so that call has to come before updateFooter whenever shots or
 * lengths have changed.
 */
import { lengthLabel, USUAL_SECONDS } from '../../../../core/lengths.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { board, type BoardProject } from '../state.ts';

type Totals = { total: number; totalSec: number; label: string };

export function computeTotals(project: Pick<BoardProject, 'acts'>): Totals {
  const shots = boardShots(project);
  // A missing length, or one kept as text, counts as USUAL_SECONDS.
  const totalSec = shots.reduce((sum, { duration }) => sum + (typeof duration === 'number' ? duration : USUAL_SECONDS), 0);
  return { total: shots.length, totalSec, label: `${shots.length} SHOTS · ${lengthLabel(totalSec)}` };
}

let known: Totals | null = null;

/** After a change to a length or to the number of shots that redraws single cards only. */
export const invalidateTotals = (): void => void (known = null);

export function updateFooter(): void {
  if (!board.project) return;
  known ??= computeTotals(board.project);
  const label = document.getElementById('shot-count');
  if (label) label.textContent = known.label;
}
