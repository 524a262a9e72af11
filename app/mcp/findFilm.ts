import { isAbsolute, join } from 'node:path';
import { lastPathPart } from '../core/fileNames.ts';
import { isFile } from '../files/exists.ts';
import { isAnswering } from '../files/inTime.ts';
import { getDefaultProjectDir } from '../library/storageFolders.ts';
import { PROJECT_FILE } from '../project/records.ts';
import type { Machine } from '../studio.ts';

export const holdsFilm = async (folder: string): Promise<boolean> => (await isAnswering(folder)) && isFile(join(folder, PROJECT_FILE));

/** The folder of a film that an agent names: by its path, by its folder's name, or as the list of projects calls it. */
export async function resolveProjectFolder(machine: Machine, named: string): Promise<string | undefined> {
  const name = named.trim();
  if (!name) return undefined;
  const sameName = (other: string): boolean => other.toLowerCase() === name.toLowerCase();
  const listed = machine.database
    .listProjectLinks()
    .filter(({ folder_path, display_name }) => sameName(lastPathPart(folder_path)) || sameName(display_name))
    .map(({ folder_path }) => folder_path);
  const places = [...(isAbsolute(name) ? [name] : []), join(await getDefaultProjectDir(machine), name), ...listed];
  for (const folder of places) {
    if (folder && (await holdsFilm(folder))) return folder;
  }
  return undefined;
}
