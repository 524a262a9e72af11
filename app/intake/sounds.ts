import { basename, extname, join } from 'node:path';
import { filmFolder, sessionMark } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, refuse } from '../core/answers.ts';
import { extensionOf, mediaBaseName, withoutExtension } from '../core/fileNames.ts';
import { idCharacters, randomBase36, timeStamp } from '../core/ids.ts';
import { asText } from '../core/values.ts';
import { isFile } from '../files/exists.ts';
import { copyOf, ensureFolder, newFile } from '../files/wholeFile.ts';
import type { Studio } from '../studio.ts';
import { contentProblem, SOUND } from '../files/contents.ts';
import { AUDIO_EXTS, hasExtension } from '../core/mediaExtensions.ts';
import type { SavedSound } from './types.ts';

const FOLDER = 'audio';

/** Tells how many seconds a sound lasts, 0 when that is unknown. Players guess it, and are far off where a file does not say. */
type LengthOf = (path: string) => Promise<number>;

/** Copies a sound into the project, under a name of its own that begins with its shot. */
const copySound = (projectFolder: string, shotId: unknown, source: string, lengthOf: LengthOf): Promise<SavedSound> =>
  answering<SavedSound>(async () => {
    const problem = await contentProblem(source, SOUND);
    if (problem) return refuse(problem);
    const shot = idCharacters(asText(shotId)) || 'audio';
    const base = `${shot}_${mediaBaseName(withoutExtension(source), 30)}_${timeStamp()}${randomBase36(3)}`;
    const folder = await ensureFolder(join(projectFolder, FOLDER));
    const name = await newFile(folder, base, extname(source) || '.mp3', copyOf(source));
    return { ok: true, relativePath: `${FOLDER}/${name}`, name: basename(source), seconds: await lengthOf(join(folder, name)) };
  });

export const soundHandlers = ({ session, platform }: Studio, lengthOf: LengthOf): Handlers<'pickAudio' | 'importAudio'> => ({
  async pickAudio(shotId) {
    const folder = filmFolder(session);
    if (!folder) return null;
    const hasLeft = sessionMark(session);
    const kinds = [{ name: 'Audio', extensions: AUDIO_EXTS }];
    const [source] = await platform.dialogs.openFiles({ title: 'Select audio file', kinds, startIn: folder });
    return source ? (hasLeft() ?? copySound(folder, shotId, source, lengthOf)) : null;
  },

  async importAudio(shotId, given) {
    const folder = filmFolder(session);
    if (!folder) return null;
    const source = asText(given);
    if (!(await isFile(source))) return refuse('File not found');
    const extension = extensionOf(source).slice(1) || 'no extension';
    return hasExtension(source, AUDIO_EXTS) ? copySound(folder, shotId, source, lengthOf) : refuse(`Not an audio file (${extension})`);
  },
});
