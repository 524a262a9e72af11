import { join } from 'node:path';
import { isFile } from '../files/exists.ts';
import type { Studio } from '../studio.ts';

const NAME = /^[\w. -]+$/;

/** Finds a LUT by its name: the user's own, the film's, then those that come with the studio. */
export async function findLut({ userData, platform }: Pick<Studio, 'userData' | 'platform'>, project: string, name: string): Promise<string | null> {
  if (!NAME.test(name)) return null;
  const folders = [join(userData, 'luts'), join(project, 'luts'), join(platform.folders.program, 'app', 'src', 'assets', 'luts')];
  for (const file of /\.cube$/i.test(name) ? [name] : [name, `${name}.cube`]) {
    for (const folder of folders) {
      const path = join(folder, file);
      if (await isFile(path)) return path;
    }
  }
  return null;
}
