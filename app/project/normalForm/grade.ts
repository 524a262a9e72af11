import { clampNumber, isDict, textOrEmpty } from '../../core/values.ts';
import { forAmounts, HIGHEST, lowestOf, type GradeAmount } from '../gradeAmounts.ts';
import type { Grade } from '../records.ts';
import { flag, rebuild, type Rule, type Rules } from './rules.ts';

const amount = (name: GradeAmount): Rule<number> => (value) => clampNumber(value, lowestOf(name), HIGHEST, 0);
const lutName: Rule<string> = (value) => textOrEmpty(value).replace(/[^A-Za-z0-9._ -]/g, '').slice(0, 120);

const channels = (value: unknown[], low: number, high: number, neutral: number): number[] =>
  value.slice(0, 3).map((entry) => clampNumber(entry, low, high, neutral));

const GRADE: Rules<Grade> = {
  on: flag,
  ...forAmounts(amount),
  vhs: flag,
  lut: lutName,
  lutAmount: (value) => clampNumber(value, 0, 100, 100),
  match: (value, grade) =>
    isDict(value) && Array.isArray(value.a) && Array.isArray(value.b)
      ? { a: channels(value.a, 0, 8, 1), b: channels(value.b, -255, 255, 0), lut: lutName(value.lut, grade) }
      : undefined,
};

/** A grade whose every value may enter a filter; nothing when there is none. */
export const clampGrade = (grade: unknown): Grade | undefined => (isDict(grade) ? rebuild(grade, GRADE) : undefined);
