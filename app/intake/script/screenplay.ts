import { join } from 'node:path';
import { writeFlushed } from '../../files/atomicWrite.ts';
import { isFile } from '../../files/exists.ts';
import { newFile, replaceFile } from '../../files/wholeFile.ts';
import type { AiSettings } from '../../project/records.ts';
import { sceneTexts } from './scenes.ts';

export type Screenplay = NonNullable<AiSettings['script']>;

/** Only what was written here may be replaced, whatever a film's file says of it. */
const OWN_COPY = /^script(_\d+)?\.txt$/;

/**
 * Keeps a screenplay in its film's folder and answers the record of it; nothing for a blank text. `earlier` names the
 * copy that this one replaces: a file of the user's own, whatever its name, stays. Without a file the scenes still
 * carry the text.
 */
export async function keepScreenplay(folder: string, text: string, earlier = ''): Promise<Screenplay | undefined> {
  if (!text.trim()) return undefined;
  const write = (path: string): Promise<void> => writeFlushed(path, text);
  const copy = async (): Promise<string> => {
    if (!OWN_COPY.test(earlier) || !(await isFile(join(folder, earlier)))) return newFile(folder, 'script', '.txt', write);
    await replaceFile(join(folder, earlier), write);
    return earlier;
  };
  const file = await copy().catch((error: unknown) => {
    console.warn('[script] not kept as a file:', error);
    return '';
  });
  return { file, importedAt: new Date().toISOString(), scenes: sceneTexts(text) };
}
