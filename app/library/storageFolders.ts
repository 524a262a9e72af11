import { realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { isFolder } from '../files/exists.ts';
import { isAnswering } from '../files/inTime.ts';
import { readSetting } from '../settings/settings.ts';
import type { Machine } from '../studio.ts';

type Desk = Pick<Machine, 'database' | 'platform' | 'userData'>;

export const usualProjectDir = ({ platform }: Desk): string => join(platform.folders.documents, 'ZEMRO');
export const usual3DLibDir = ({ userData }: Desk): string => join(userData, '3d-library');

/** The chosen folder, or the usual one while that is on a drive that is not attached or does not answer. */
async function chosenOr(desk: Desk, key: 'defaultProjectDir' | 'lib3DDir', usual: string): Promise<string> {
  const chosen = readSetting(desk, key);
  return chosen && (await isAnswering(chosen)) && (await isFolder(chosen)) ? chosen : usual;
}

/** Where new films go. */
export const getDefaultProjectDir = (desk: Desk): Promise<string> =>
  chosenOr(desk, 'defaultProjectDir', usualProjectDir(desk));

/** Whether all films go into this folder. It never becomes a film itself: every further one would lie inside that. */
export async function isForAllFilms(desk: Desk, folder: string): Promise<boolean> {
  const [given, own] = await Promise.all([folder, await getDefaultProjectDir(desk)].map((path) => realpath(path).catch(() => path)));
  return given === own;
}

/** Where the library of 3D models lies. */
export const get3DLibDir = (desk: Desk): Promise<string> => chosenOr(desk, 'lib3DDir', usual3DLibDir(desk));
