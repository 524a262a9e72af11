import { existsSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { isDict, listOrEmpty } from '../core/values.ts';
import { atomicWriteSync } from '../files/atomicWrite.ts';
import { type CutStyle, cutStyleFor } from '../film/cutting/cutStyles.ts';
import { DEFAULT_KEY } from '../film/cutting/cutTemplates.ts';
import type { LearnedCutStyle } from './types.ts';

/** The cut styles learned from reference films, newest first, shared by every film on the machine. */
const pathOf = (userData: string): string => join(userData, 'learned-cut-styles.json');

function read(path: string): LearnedCutStyle[] | null {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, 'utf8'));
    return Array.isArray(stored) ? (listOrEmpty(stored).filter(isDict) as LearnedCutStyle[]) : null;
  } catch {
    return null;
  }
}

export const loadLearnedStyles = (userData: string): LearnedCutStyle[] => read(pathOf(userData)) ?? [];

/** The style that a caller names or else the film remembers; without either, or where it is gone, the lengths stay as they are. */
export function cutStyleOf(userData: string, wanted: string): CutStyle & { isGone: boolean } {
  const style = cutStyleFor(wanted || DEFAULT_KEY, loadLearnedStyles(userData));
  return { key: DEFAULT_KEY, name: DEFAULT_KEY, template: DEFAULT_KEY, ...style, isGone: !style };
}

export const STYLE_GONE = 'The film’s cut style isn’t on this computer, so its shots kept their lengths.';

/** Changes the list as it is on disk by now; a file that can't be read is kept beside the new one. */
export function changeLearnedStyles(userData: string, change: (styles: LearnedCutStyle[]) => LearnedCutStyle[]): void {
  const path = pathOf(userData);
  const styles = read(path);
  if (!styles && existsSync(path)) renameSync(path, `${path}.corrupt-${Date.now()}`);
  atomicWriteSync(path, JSON.stringify(change(styles ?? []), null, 2));
}
