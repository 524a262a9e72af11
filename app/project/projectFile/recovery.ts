import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { atomicWrite } from '../../files/atomicWrite.ts';
import { readRegular } from '../../files/regularFile.ts';
import { memoryOf } from './memory.ts';

/**
 * That a backup has taken the place of a film is noted beside it until the user has been told: the film may be opened
 * long after, or by another running copy.
 */
const notePath = (folder: string): string => join(folder, '.zemro-recovered');

export const noteRecovery = (folder: string, timestamp: string): Promise<void> => atomicWrite(notePath(folder), timestamp);

const noteIn = (folder: string): Promise<string> => readRegular(notePath(folder)).then(String, () => '');

export const recoveryOf = async (folder: string): Promise<string | undefined> =>
  memoryOf(folder).recovered ?? ((await noteIn(folder)) || undefined);

export async function takeRecovery(folder: string): Promise<string | undefined> {
  const recovered = await recoveryOf(folder);
  delete memoryOf(folder).recovered;
  if (await noteIn(folder)) await rm(notePath(folder)).catch(() => undefined);
  return recovered;
}
