import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFlushed } from '../../files/atomicWrite.ts';
import { isFile } from '../../files/exists.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import { newFile } from '../../files/wholeFile.ts';
import type { AiSettings } from '../../project/records.ts';
import { sceneTexts } from './scenes.ts';

export type Screenplay = NonNullable<AiSettings['script']>;

/** Only what was written here belongs to a film, whatever its file says. */
const OWN_COPY = /^script(_\d+)?\.txt$/;

/** The copy that a film has so far, if it is one of ours. */
export async function ownCopy(folder: string, file = ''): Promise<string> {
  const path = join(folder, file);
  return OWN_COPY.test(file) && (await isFile(path)) && (await isReallyWithin(folder, path)) ? readFile(path, 'utf8') : '';
}

/**
 * Keeps a screenplay in its film's folder and answers the record of it; nothing for a blank text. It goes into a new file,
 * behind the words of the `earlier` one that it continues: whoever takes back the import finds that one as it was. Without
 * a file the scenes still carry the text.
 */
export async function keepScreenplay(folder: string, text: string, earlier?: string): Promise<Screenplay | undefined> {
  if (!text.trim()) return undefined;
  const copy = async (): Promise<string> => {
    const whole = [await ownCopy(folder, earlier), text].filter(Boolean).join('\n\n');
    return newFile(folder, 'script', '.txt', (fresh) => writeFlushed(fresh, whole));
  };
  const file = await copy().catch((error: unknown) => {
    console.warn('[script] not kept as a file:', error);
    return '';
  });
  return { file, importedAt: new Date().toISOString(), scenes: sceneTexts(text) };
}
