import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../../core/answers.ts';
import { lastPathPart } from '../../core/fileNames.ts';
import { timeStamp } from '../../core/ids.ts';
import { asText, listOrEmpty } from '../../core/values.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import { ensureFolders } from '../../files/wholeFile.ts';

const FOLDER = 'ai-generated/agent-uploads';
const PICTURE = /^data:image\/([a-z0-9.+-]+);base64,/i;
const ENDINGS: Readonly<Record<string, string>> = Object.freeze({ png: '.png', webp: '.webp', gif: '.gif' });

/**
 * Puts the pictures of a message into the film's folder and answers their paths. Tools name a picture by its place in
 * the conversation, so that one which can't be saved leaves its place empty.
 */
export async function saveAttachments(folder: string, dataUrls: readonly string[]): Promise<string[]> {
  const saved = dataUrls.map(() => '');
  if (!folder || !dataUrls.length) return saved;
  const stamp = timeStamp();
  try {
    const target = await ensureFolders(folder, FOLDER);
    if (!(await isReallyWithin(folder, target))) throw new Error(`This folder leads out of the film: ${target}`);
    for (const [index, url] of dataUrls.entries()) {
      const [start, type = ''] = PICTURE.exec(url) ?? [];
      if (!start) continue;
      const path = join(target, `ref-${stamp}-${index}${ENDINGS[type.toLowerCase()] ?? '.jpg'}`);
      await writeFile(path, Buffer.from(url.slice(start.length), 'base64'), { flag: 'wx' });
      saved[index] = path;
    }
  } catch (error) {
    // The model sees the pictures all the same; only tools can't use those that are missing.
    console.warn(`[agent] ${messageOf(error)}`);
  }
  return saved;
}

/** The pictures that a conversation's file names. It may come with somebody else's film, so nothing else is looked at. */
export const attachmentsIn = (folder: string, names: unknown): Promise<string[]> =>
  Promise.all(
    listOrEmpty(names).map(async (name) => {
      const path = join(folder, FOLDER, lastPathPart(asText(name)) || 'none');
      return (await isReallyWithin(join(folder, FOLDER), path).catch(() => false)) ? path : '';
    }),
  );
