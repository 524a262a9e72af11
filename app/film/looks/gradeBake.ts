import { clampNumber, isDict, readNumber, textOrEmpty } from '../../core/values.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { forAmounts, HIGHEST, isCorrection, lowestOf, type GradeAmount } from '../../project/gradeAmounts.ts';
import { clampGrade } from '../../project/normalForm/index.ts';
import type { Grade, Project, Shot } from '../../project/records.ts';
import { gradeActive } from './gradeActive.ts';

/** A shot's grade on top of the film's; one that changes nothing when there is neither. */
export function combineGrades(film?: unknown, shot?: unknown): Grade {
  const [below, above] = [film, shot].map((grade) => (isDict(grade) ? grade : {})) as [Partial<Grade>, Partial<Grade>];
  const combined = (name: GradeAmount): number => {
    const [film, shot] = [below, above].map((grade) => readNumber(grade[name]) || 0) as [number, number];
    return clampNumber(isCorrection(name) ? film + shot : Math.max(film, shot), lowestOf(name), HIGHEST, 0);
  };
  const picked = [above, below].find((grade) => textOrEmpty(grade.lut) !== '');
  const match = above.match ?? below.match;
  return {
    on: true,
    ...forAmounts(combined),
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

const printOf = ({ grade }: { grade?: Grade }): string | undefined => JSON.stringify(clampGrade(grade));

/** Gives a film another grade. Shots that had the very same as their own lose it, or it would count twice there; they are answered. */
export function gradeFilm(film: Pick<Project, 'acts' | 'grade'>, grade: Grade | undefined): Shot[] {
  const before = printOf(film);
  if (grade) film.grade = grade;
  else delete film.grade;
  const now = printOf(film);
  const doubled = grade && now !== before ? boardShots(film).filter((shot) => printOf(shot) === now) : [];
  for (const shot of doubled) delete shot.grade;
  return doubled;
}

/** A grade as it is by now, with what somebody has changed of it meanwhile. */
export function takeChanges(now: Grade, found: Grade, wanted: Grade): Grade {
  const isSame = (name: keyof Grade): boolean => JSON.stringify(wanted[name]) === JSON.stringify(found[name]);
  const names = new Set([...Object.keys(wanted), ...Object.keys(found)] as (keyof Grade)[]);
  const changes = [...names].filter((name) => !isSame(name)).map((name) => [name, wanted[name]]);
  const { match, ...grade } = { ...now, ...(Object.fromEntries(changes) as Partial<Grade>) };
  return { ...grade, ...(match && { match }) };
}
