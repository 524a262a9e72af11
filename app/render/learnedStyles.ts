import { existsSync, renameSync } from 'node:fs';
import { atomicWriteSync } from '../files/atomicWrite.ts';
import { type CutStyle, cutStyleFor } from '../film/cutting/cutStyles.ts';
import { DEFAULT_KEY } from '../film/cutting/cutTemplates.ts';
import { learnedStylesFile, readLearnedStyles } from '../settings/learnedStyles.ts';
import type { LearnedCutStyle } from './types.ts';

export const loadLearnedStyles = (userData: string): LearnedCutStyle[] => readLearnedStyles(userData) ?? [];

/** The style that a caller names or else the film remembers; without either, or where it is gone, the lengths stay as they are. */
export function cutStyleOf(userData: string, wanted: string): CutStyle & { isGone: boolean } {
  const style = cutStyleFor(wanted || DEFAULT_KEY, loadLearnedStyles(userData));
  return { key: DEFAULT_KEY, name: DEFAULT_KEY, template: DEFAULT_KEY, ...style, isGone: !style };
}

export const STYLE_GONE = 'The film’s cut style isn’t on this computer, so its shots kept their lengths.';

/** Changes the list as it is on disk by now; a file that can't be read is kept beside the new one. */
export function changeLearnedStyles(userData: string, change: (styles: LearnedCutStyle[]) => LearnedCutStyle[]): void {
  const path = learnedStylesFile(userData);
  const styles = readLearnedStyles<LearnedCutStyle>(userData);
  if (!styles && existsSync(path)) renameSync(path, `${path}.corrupt-${Date.now()}`);
  atomicWriteSync(path, JSON.stringify(change(styles ?? []), null, 2));
}
