import type { Dict } from '../core/values.ts';
import { AMOUNTS, gradeActive } from '../film/looks/gradeActive.ts';
import { lutCalled } from '../film/looks/lutNames.ts';
import { clampGrade } from '../project/normalForm/index.ts';
import type { Grade, LoadedProject, Shot } from '../project/records.ts';
import { shotNames } from '../project/shotNames.ts';
import { addressed, isYes, namesIn, wordsIn } from './reading.ts';
import type { Edit, Refused } from './types.ts';

/** The colours of a film, put into its pictures when it is cut: no picture is made anew. */

type Values = Partial<Record<(typeof AMOUNTS)[number], number>>;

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
  const values: Values = { ...(isPreset(preset) && GRADE_PRESETS[preset]) };
  for (const name of AMOUNTS) {
    const value = input[name];
    if (typeof value === 'number' && Number.isFinite(value)) values[name] = value;
  }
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

function setGrade(graded: LoadedProject | Shot, grade: Grade | undefined): void {
  if (grade) graded.grade = grade;
  else delete graded.grade;
}

export type GradeSet = { ok: true; scope: 'film' | 'shots'; applied?: string[]; notFound?: string[]; clearing: boolean; grade: Grade | null; replaced?: Grade };

/** Grades the film, or the shots that are named. The new grade takes the place of the whole old one. */
export const applyFilmGrade: Edit<GradeSet> = (project, input, { luts }) => {
  const resolved = resolveFilmGrade(input, luts);
  if (resolved.error !== undefined) return resolved;
  const clearing = resolved.clearing === true;
  const grade = clearing ? undefined : clampGrade(resolved.grade);
  const names = namesIn(input, 'shots');
  if (!names.length) {
    const before = project.grade;
    setGrade(project, grade);
    return { ok: true, scope: 'film', clearing, grade: grade ?? null, ...(before && gradeActive(before) && { replaced: before }) };
  }
  const meant = addressed(project, names.map((code) => ({ code })));
  if (meant.error !== undefined) return meant;
  const { found, notFound } = meant;
  if (!found.length) return { error: `No shot matched: ${names.join(', ')}. Check the codes with list_shots.` };
  for (const { shot } of found) setGrade(shot, grade && structuredClone(grade));
  const nameOf = shotNames(project);
  return { ok: true, scope: 'shots', applied: found.map(({ shot }) => nameOf(shot).code), ...(notFound.length && { notFound }), clearing, grade: grade ?? null };
};
