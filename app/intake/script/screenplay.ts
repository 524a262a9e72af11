import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFlushed } from '../../files/atomicWrite.ts';
import { isFile } from '../../files/exists.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import { newFile, replaceFile } from '../../files/wholeFile.ts';
import type { AiSettings } from '../../project/records.ts';
import { sceneTexts } from './scenes.ts';

export type Screenplay = NonNullable<AiSettings['script']>;

/** Only what was written here may be replaced, whatever a film's file says of it. */
const OWN_COPY = /^script(_\d+)?\.txt$/;

/** The copy that a film has so far, and whether the new text tells more of the same film or takes its place. */
type Earlier = { file?: string; goesOn: boolean };

/**
 * Keeps a screenplay in its film's folder and answers the record of it; nothing for a blank text. A file of the user's
 * own, whatever its name, stays as it is. Without a file the scenes still carry the text.
 */
export async function keepScreenplay(
  folder: string,
  text: string,
  { file: earlier = '', goesOn }: Earlier = { goesOn: false },
): Promise<Screenplay | undefined> {
  if (!text.trim()) return undefined;
  const copy = async (): Promise<string> => {
    const path = join(folder, earlier);
    const isOurs = OWN_COPY.test(earlier) && (await isFile(path)) && (await isReallyWithin(folder, path));
    if (!isOurs) return newFile(folder, 'script', '.txt', (fresh) => writeFlushed(fresh, text));
    const whole = goesOn ? `${await readFile(path, 'utf8')}\n\n${text}` : text;
    await replaceFile(path, (fresh) => writeFlushed(fresh, whole));
    return earlier;
  };
  const file = await copy().catch((error: unknown) => {
    console.warn('[script] not kept as a file:', error);
    return '';
  });
  return { file, importedAt: new Date().toISOString(), scenes: sceneTexts(text) };
}
