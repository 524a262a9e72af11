/*
 * Tells whether a grade of unknown shape has any effect; gradeBake.ts asks this before merging or
 * keeping one.
 */
import { isDict, listOrEmpty, readNumber } from '../../core/values.ts';
import { AMOUNTS } from '../../project/gradeAmounts.ts';

/** Whether a grade changes the picture at all. */
export function gradeActive(grade: unknown): boolean {
  if (!isDict(grade)) return false;
  const { lut, vhs, match } = grade;
  // A match with empty lists and no LUT counts as none.
  const isMatched = isDict(match) && (Boolean(match.lut) || listOrEmpty(match.a).length > 0);
  return Boolean(lut) || Boolean(vhs) || isMatched || AMOUNTS.some((name) => Boolean(readNumber(grade[name])));
}
