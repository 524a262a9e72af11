import type { Dict } from '../core/values.ts';
import { gradeActive } from '../film/looks/gradeActive.ts';
import { gradeFilm } from '../film/looks/gradeBake.ts';
import { lutCalled } from '../film/looks/lutNames.ts';
import { AMOUNTS, type GradeAmount } from '../project/gradeAmounts.ts';
import { clampGrade } from '../project/normalForm/index.ts';
import type { Grade } from '../project/records.ts';
import { shotNames, type ShotName } from '../project/shotNames.ts';
import { addressed, isYes, namesIn, wordsIn } from './reading.ts';
import type { Edit, Refused } from './types.ts';

/** The colours of a film, put into its pictures when it is cut: no picture is made anew. */

type Values = Partial<Record<GradeAmount, number>>;

export const GRADE_PRESETS = Object.freeze({
  'dravo-warm': { exposure: 4, contrast: -12, saturation: -8, temperature: 16, tint: 4, grain: 8, vignette: 12 },
  'dravo-product': { exposure: 5, contrast: 12, saturation: -3, temperature: -8, tint: 0, grain: 5, vignette: 6 },
} satisfies Record<string, Values>);

const isPreset = (name: string): name is keyof typeof GRADE_PRESETS => Object.hasOwn(GRADE_PRESETS, name);
const OFF = ['off', 'none', 'neutral'];

type Resolved = { clearing: true; error?: undefined } | { grade: Dict; clearing?: undefined; error?: undefined } | (Refused & { clearing?: undefined });

export function resolveFilmGrade(input: Dict, luts: readonly string[]): Resolved {
  const preset = wordsIn(input, 'preset').toLowerCase();
  if (OFF.includes(preset) || isYes(input.off)) return { clearing: true };
  if (preset && !isPreset(preset)) {
    return {
      error: `Unknown grade preset "${preset}". Use "dravo-warm", "dravo-product" or "off" — or pass explicit values (${AMOUNTS.join(', ')}).`,
    };
  }
  const given = AMOUNTS.map((name) => [name, input[name]] as const).filter(([, value]) => typeof value === 'number' && Number.isFinite(value));
  // Some clients send every argument there is: nothing but zeros would leave nothing of the preset.
  const isBlank = given.length === AMOUNTS.length && !given.some(([, value]) => value);
  const values: Values = { ...(isPreset(preset) && GRADE_PRESETS[preset]), ...(!isBlank && Object.fromEntries(given)) };
  const wanted = wordsIn(input, 'lut');
  const lut = lutCalled(luts, wanted);
  if (wanted && !lut) return { error: `There is no LUT "${wanted}". Available: ${luts.join(', ') || 'none'}.` };
  if (!lut && !Object.values(values).some(Boolean)) {
    return {
      error:
        'Nothing to grade: pass a `preset` ("dravo-warm" / "dravo-product"), explicit values like temperature / contrast / saturation, or "off" to clear.',
    };
  }
  return { grade: { on: true, ...values, ...(lut && { lut }) } };
}

/**
 * The new grade in place of the old one. What can't be asked for here stays as it was: what the user has set by hand, the
 * strength of a LUT, and the LUT itself where whoever asks knows of none.
 */
function regraded(before: Grade | undefined, wanted: Dict, luts: readonly string[]): Grade {
  if (!before) return clampGrade(wanted)!;
  const { match, vhs, lutAmount } = before;
  const lut = wanted.lut ?? (luts.includes(before.lut) ? '' : before.lut);
  return clampGrade({ ...wanted, match, vhs, lut, ...(lut === before.lut && { lutAmount }) })!;
}

export type GradeSet = {
  ok: true;
  scope: 'film' | 'shots';
  applied?: string[];
  notFound?: string[];
  clearing: boolean;
  /** Of several shots that of the first: each keeps what can't be asked for here. */
  grade: Grade | null;
  /** What was there before; of shots, each that had one. */
  replaced?: Grade | (ShotName & { grade: Grade })[];
  /** Shots that had the film's new grade as their own, and no longer have it twice. */
  noLongerOwn?: string[];
};

/** Grades the film, or the shots that are named. */
export const applyFilmGrade: Edit<GradeSet> = (project, input, { luts }) => {
  const resolved = resolveFilmGrade(input, luts);
  if (resolved.error !== undefined) return resolved;
  const clearing = resolved.clearing === true;
  const wanted = (before: Grade | undefined): Grade | undefined => (resolved.clearing ? undefined : regraded(before, resolved.grade, luts));
  const nameOf = shotNames(project);
  const names = namesIn(input, 'shots');
  if (!names.length) {
    const before = project.grade;
    const noLongerOwn = gradeFilm(project, wanted(before)).map((shot) => nameOf(shot).code);
    return {
      ok: true,
      scope: 'film',
      clearing,
      grade: project.grade ?? null,
      ...(gradeActive(before) && { replaced: before }),
      ...(noLongerOwn.length && { noLongerOwn }),
    };
  }
  const meant = addressed(project, names.map((code) => ({ code })));
  if (meant.error !== undefined) return meant;
  const { found, notFound } = meant;
  if (!found.length) return { error: `No shot matched: ${names.join(', ')}. Check the codes with list_shots.` };
  const replaced = found.flatMap(({ shot }) => {
    const before = shot.grade;
    if (resolved.clearing) delete shot.grade;
    else shot.grade = wanted(before);
    return before && gradeActive(before) ? [{ ...nameOf(shot), grade: before }] : [];
  });
  return {
    ok: true,
    scope: 'shots',
    applied: found.map(({ shot }) => nameOf(shot).code),
    ...(notFound.length && { notFound }),
    clearing,
    grade: found[0]!.shot.grade ?? null,
    ...(replaced.length && { replaced }),
  };
};
