import { z } from 'zod';
import { isLook } from '../film/looks/filmLook.ts';
import { listStyleLooks } from '../film/looks/promptStyles.ts';

/** The look that agents may name for what they order. */

export const LOOK_KEYS = listStyleLooks().map(({ key }) => key).join(', ');

export const lookStyleSchema = z
  .string()
  .optional()
  .describe(`"auto" (default): the film’s own look. "none": no look at all. Or the key of one: ${LOOK_KEYS}.`);

/** An unknown look would be paid for and not be seen. */
export function lookWanted(name = 'auto'): string {
  const look = name.trim().toLowerCase();
  if (!isLook(look)) throw new Error(`There is no look "${name}". Nothing was ordered. Known: auto, none, ${LOOK_KEYS}.`);
  return look;
}
