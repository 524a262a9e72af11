import { stat } from 'node:fs/promises';

/** Whether there is a folder now; one on a drive that is not there counts as none. */
export const isFolder = (path: string): Promise<boolean> =>
  stat(path).then((found) => found.isDirectory(), () => false);
