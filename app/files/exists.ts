import { stat } from 'node:fs/promises';

/** What cannot be reached, such as a folder on a drive that is not attached, counts as not there. */
export const isFolder = (path: string): Promise<boolean> =>
  stat(path).then((found) => found.isDirectory(), () => false);

export const isFile = (path: string): Promise<boolean> =>
  stat(path).then((found) => found.isFile(), () => false);
