import { existsSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { isDict, listOrEmpty } from '../core/values.ts';
import { atomicWriteSync } from '../files/atomicWrite.ts';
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

/** Changes the list as it is on disk by now; a file that can't be read is kept beside the new one. */
export function changeLearnedStyles(userData: string, change: (styles: LearnedCutStyle[]) => LearnedCutStyle[]): void {
  const path = pathOf(userData);
  const styles = read(path);
  if (!styles && existsSync(path)) renameSync(path, `${path}.corrupt-${Date.now()}`);
  atomicWriteSync(path, JSON.stringify(change(styles ?? []), null, 2));
}
