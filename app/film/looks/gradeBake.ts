import { clampNumber, isDict, readNumber, textOrEmpty } from '../../core/values.ts';
import type { Grade } from '../../project/records.ts';
import { CORRECTIONS, EFFECTS, gradeActive } from './gradeActive.ts';

/** A shot's grade on top of the film's; one that changes nothing when there is neither. */
export function combineGrades(film?: unknown, shot?: unknown): Grade {
  const [below, above] = [film, shot].map((grade) => (isDict(grade) ? grade : {})) as [Partial<Grade>, Partial<Grade>];
  const sum = (name: (typeof CORRECTIONS)[number]): number =>
    clampNumber((readNumber(below[name]) || 0) + (readNumber(above[name]) || 0), -100, 100, 0);
  const stronger = (name: (typeof EFFECTS)[number]): number =>
    clampNumber(Math.max(readNumber(below[name]) || 0, readNumber(above[name]) || 0), 0, 100, 0);
  const picked = [above, below].find((grade) => textOrEmpty(grade.lut) !== '');
  const match = above.match ?? below.match;
  return {
    on: true,
    ...(Object.fromEntries([
      ...CORRECTIONS.map((name) => [name, sum(name)]),
      ...EFFECTS.map((name) => [name, stronger(name)]),
    ]) as Record<(typeof CORRECTIONS)[number] | (typeof EFFECTS)[number], number>),
    vhs: Boolean(below.vhs) || Boolean(above.vhs),
    lut: textOrEmpty(picked?.lut),
    lutAmount: clampNumber(picked?.lutAmount ?? 100, 0, 100, 0),
    ...(match && { match: { ...match } }),
  };
}

/** The grade that reaches the picture. None when nothing would change it. */
export const mergeGradeForBake = (film: unknown, shot: unknown): Grade | null =>
  gradeActive(film) || gradeActive(shot) ? combineGrades(film, shot) : null;

/** What a film keeps of a grade: a copy of its own for each shot, and nothing of one that changes nothing. */
export const keptGrade = (grade: Grade): Grade | undefined => (gradeActive(grade) ? structuredClone(grade) : undefined);

/** A grade as it is by now, with what somebody has changed of it meanwhile. */
export function takeChanges(now: Grade, found: Grade, wanted: Grade): Grade {
  const isSame = (name: keyof Grade): boolean => JSON.stringify(wanted[name]) === JSON.stringify(found[name]);
  const names = new Set([...Object.keys(wanted), ...Object.keys(found)] as (keyof Grade)[]);
  const changes = [...names].filter((name) => !isSame(name)).map((name) => [name, wanted[name]]);
  const { match, ...grade } = { ...now, ...(Object.fromEntries(changes) as Partial<Grade>) };
  return { ...grade, ...(match && { match }) };
}
