import { isDict, listOrEmpty, readNumber } from '../../core/values.ts';
import type { Grade } from '../../project/records.ts';

type Amount = Exclude<keyof Grade, 'on' | 'vhs' | 'lut' | 'lutAmount' | 'match'>;

/** Corrections go both ways, and those of film and shot add up; of an effect the stronger one counts. */
const KINDS = { exposure: 'correction', contrast: 'correction', saturation: 'correction', temperature: 'correction', tint: 'correction', grain: 'effect', vignette: 'effect', blur: 'effect', dirt: 'effect' } as const satisfies Record<Amount, string>;

type Of<Kind extends string> = { [Name in Amount]: (typeof KINDS)[Name] extends Kind ? Name : never }[Amount];

export const AMOUNTS = Object.freeze(Object.keys(KINDS) as Amount[]);
export const CORRECTIONS = AMOUNTS.filter((name): name is Of<'correction'> => KINDS[name] === 'correction');
export const EFFECTS = AMOUNTS.filter((name): name is Of<'effect'> => KINDS[name] === 'effect');

/** Whether a grade changes the picture at all. */
export function gradeActive(grade: unknown): boolean {
  if (!isDict(grade)) return false;
  const { lut, vhs, match } = grade;
  const isMatched = isDict(match) && (Boolean(match.lut) || listOrEmpty(match.a).length > 0);
  return Boolean(lut) || Boolean(vhs) || isMatched || AMOUNTS.some((name) => Boolean(readNumber(grade[name])));
}
