import { realpath } from 'node:fs/promises';
import { isAbsolute, relative, sep } from 'node:path';

/** Whether a path lies in a folder, or is that folder; both absolute. */
export function isWithin(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** The same for what is there, wherever links lead. */
export const isReallyWithin = async (folder: string, path: string): Promise<boolean> =>
  isWithin(await realpath(folder), await realpath(path));
