import { basename } from 'node:path';
import { messageOf } from '../core/answers.ts';
import { isMedia } from '../core/mediaHead.ts';
import { HEAD, isModelHead } from '../core/modelHead.ts';
import { readHead } from './regularFile.ts';

export { PICTURE } from '../core/pictures.ts';

/**
 * Whether files are what their names say, by their first bytes: what was saved from the web under the
 * name of a picture or a sound is often a page that says why there is none.
 */
type Kind = { isIn: (head: Buffer) => boolean; missing: string };

export const SOUND: Kind = { isIn: isMedia, missing: 'holds no sound' };
export const MODEL: Kind = {
  isIn: (head) => isModelHead(head.toString('latin1')),
  missing: 'is not a 3D model',
};

/** Why a file can't be taken in, or null when it can. */
export async function contentProblem(path: string, { isIn, missing }: Kind): Promise<string | null> {
  try {
    return isIn(await readHead(path, HEAD)) ? null : `“${basename(path)}” ${missing}.`;
  } catch (error) {
    return messageOf(error);
  }
}
