import { posix, win32 } from 'node:path';

/** One text for one folder, however its path is written; two paths name the same folder when their keys match. */
export const folderKey = (folder: string, platform: NodeJS.Platform = process.platform): string =>
  platform === 'win32' ? win32.resolve(folder).toLowerCase() : posix.resolve(folder);
