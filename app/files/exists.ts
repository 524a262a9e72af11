import { stat } from 'node:fs/promises';

/** Films name files, and on Windows whoever merely asks a server for one signs in there with the user's name. */
let mayAsk = (_path: string): boolean => true;

/** Has every file that this refuses count as not there. */
export function askOnlyFor(isAllowed: (path: string) => boolean): void {
  mayAsk = isAllowed;
}

/** What cannot be reached, such as a folder on a drive that is not attached, counts as not there. */
export const isFolder = (path: string): Promise<boolean> =>
  stat(path).then((found) => found.isDirectory(), () => false);

/** In bytes; null for a file that is not there. */
export async function fileSize(path: string): Promise<number | null> {
  const found = mayAsk(path) ? await stat(path).catch(() => null) : null;
  return found?.isFile() ? found.size : null;
}

export const isFile = async (path: string): Promise<boolean> => (await fileSize(path)) !== null;
