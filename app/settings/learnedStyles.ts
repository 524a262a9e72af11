import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isDict, listOrEmpty } from '../core/values.ts';
import type { LearnedStyle } from '../film/cutting/cutStyles.ts';

/** The cut styles learned from reference films, newest first, shared by every film on the machine. */
export const learnedStylesFile = (userData: string): string => join(userData, 'learned-cut-styles.json');

/** Nothing when they can't be read. */
export function readLearnedStyles<Style extends LearnedStyle>(userData: string): Style[] | null {
  try {
    const stored: unknown = JSON.parse(readFileSync(learnedStylesFile(userData), 'utf8'));
    return Array.isArray(stored) ? (listOrEmpty(stored).filter(isDict) as unknown as Style[]) : null;
  } catch {
    return null;
  }
}
