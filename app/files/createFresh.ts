import { numberedName } from '../core/fileNames.ts';

/**
 * Creates a file or folder under the first free name and answers that name. `create` must fail on
 * a name that exists, as exclusive creation does: looking first would let two copies take one name.
 */
export async function createFresh(
  create: (name: string) => Promise<unknown>,
  base: string,
  extension = '',
  isTaken: (name: string) => boolean = () => false,
): Promise<string> {
  for (let n = 1; ; n++) {
    const name = numberedName(base, n, extension);
    if (isTaken(name)) continue;
    try {
      await create(name);
      return name;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}
