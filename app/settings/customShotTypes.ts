import { asText, isDict, listOrEmpty } from '../core/values.ts';
import type { CustomShotType } from './types.ts';

/** The camera shot types a user may add, brought into form; what has no code or no name is left out. */
export const validShotTypes = (list: readonly unknown[]): CustomShotType[] =>
  list
    .filter(isDict)
    .map(({ code, label }) => ({
      code: asText(code).toUpperCase().replace(/[^A-Z0-9_-]/g, '').slice(0, 8),
      label: asText(label).slice(0, 80),
    }))
    .filter(({ code, label }) => code && label);

export function storedShotTypes(text: string): CustomShotType[] {
  try {
    return listOrEmpty(JSON.parse(text)) as CustomShotType[];
  } catch {
    return [];
  }
}
