import { html, type Markup } from '../../../../core/escape.ts';
import { gradeActive } from '../../../../film/looks/gradeActive.ts';
import type { Shot } from '../../../../project/records.ts';
import { findShot } from '../lookups.ts';

export const gradeState = ({ grade }: Shot): Markup =>
  gradeActive(grade) ? html`<b>● Custom grade</b>` : html`— No grade`;

/** For the grading panel, which lies over the open editor and saves by itself. */
export function refreshShotEditGrade(shotId: string): void {
  const state = document.getElementById('sf-grade-state');
  const shot = findShot(shotId);
  if (state && shot) state.innerHTML = gradeState(shot).toString();
}
