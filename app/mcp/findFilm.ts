/*
 * Lists the films that the studio has on record and finds those that an agent means by a path or a
 * name. The search goes from the surest reading to the loosest and ends at the first that finds
 * something.
 */
import { isAbsolute, join } from 'node:path';
import { lastPathPart } from '../core/fileNames.ts';
import { folded } from '../core/values.ts';
import { folderNameFor } from '../library/newProject.ts';
import { getDefaultProjectDir } from '../library/storageFolders.ts';
import { getDisplayInfo, holdsFilm } from '../project/projectFile/index.ts';
import type { Machine } from '../studio.ts';

export type ListedFilm = { name: string; folder: string; exists: boolean; shots: number; lastOpened: string };

/** The user's films as they are called now. */
export const listedFilms = ({ database }: Pick<Machine, 'database'>): Promise<ListedFilm[]> =>
  Promise.all(
    database.listProjectLinks().filter(({ folder_path }) => folder_path).map(async ({ folder_path: folder, display_name, last_opened }) => {
      const exists = await holdsFilm(folder);
      // A film that is gone stays in the list under its recorded name, or its folder's, with 0
      // shots.
      const { name, shotCount = 0 } = exists ? await getDisplayInfo(folder) : { name: display_name || lastPathPart(folder) };
      return { name, folder, exists, shots: shotCount, lastOpened: last_opened || '' };
    }),
  );

/** The folders of films that an agent may mean: by its path, as the list of films calls it, or by its folder's name. */
export async function foldersCalled(machine: Machine, named: string): Promise<string[]> {
  const name = named.trim();
  if (!name) return [];
  // A path that holds no film isn't refused here but tried as a name.
  if (isAbsolute(name) && (await holdsFilm(name))) return [name];
  const films = (await listedFilms(machine)).filter(({ exists }) => exists);
  const exact = films.filter((film) => film.name === name);
  // Names that are alike only when folded count if none is exact. Several films may share a name,
  // and then all their folders are returned.
  const called = exact.length ? exact : films.filter((film) => folded(film.name) === folded(name));
  if (called.length) return called.map(({ folder }) => folder);
  const unlisted = join(await getDefaultProjectDir(machine), folderNameFor(name));
  return (await holdsFilm(unlisted)) ? [unlisted] : [];
}
