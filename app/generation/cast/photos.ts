import { basename, extname, join } from 'node:path';
import { messageOf } from '../../core/answers.ts';
import { allowedInNames, mediaBaseName, withoutExtension } from '../../core/fileNames.ts';
import { valueAt } from '../../core/values.ts';
import { writeFlushed } from '../../files/atomicWrite.ts';
import { smallJpeg } from '../../files/smallJpeg.ts';
import { copyOf, ensureFolder, newFile } from '../../files/wholeFile.ts';
import { contentProblem, PICTURE } from '../../files/contents.ts';
import { foreignPicture, hasExtension, IMAGE_EXTS } from '../../core/mediaExtensions.ts';
import type { FailedFile } from '../../intake/types.ts';
import type { Character } from '../../project/records.ts';
import { runFfmpeg } from '../../render/ffmpeg/run.ts';
import type { Machine } from '../../studio.ts';

/** The files that show somebody of the cast. */

export const PHOTOS = 'characters';

const LONGEST_NAME = 50;
const LARGEST_EDGE = 4096;

const BITMAP = { isIn: (head: Buffer): boolean => head.toString('latin1', 0, 2) === 'BM', missing: 'is not a bitmap' };

/** How the names of somebody's pictures begin. */
export const nameStart = (name: string): string => mediaBaseName(name, 20) || 'char';

type Photo = { extension: string; fill(path: string): Promise<unknown> };

/** A picture as the window shows it and the models read it; fails when nobody can. */
export async function readable({ ffmpeg }: Pick<Machine, 'ffmpeg'>, source: string): Promise<Photo> {
  // The window shows bitmaps, but the picture library can't read them.
  if (ffmpeg && !(await contentProblem(source, BITMAP))) {
    const args = ['-y', '-f', 'bmp_pipe', '-i', source, '-frames:v', '1', '-c:v', 'png', '-f', 'image2pipe'];
    return { extension: '.png', fill: (path) => runFfmpeg(ffmpeg, [...args, path]) };
  }
  const extension = extname(source);
  const staysAsItIs = !(await contentProblem(source, PICTURE)) && (!extension || hasExtension(source, IMAGE_EXTS));
  const jpeg = await smallJpeg(source, staysAsItIs ? 16 : LARGEST_EDGE, 92);
  if (staysAsItIs) return { extension: extension || '.png', fill: copyOf(source) };
  return { extension: '.jpg', fill: (path) => writeFlushed(path, jpeg) };
}

/** What the disk refuses has a code; whatever else fails here fails at the picture. */
const whyNot = (source: string, error: unknown): string =>
  valueAt(error, 'code') === undefined ? foreignPicture(basename(source)) || `“${basename(source)}” can’t be read as a picture.` : messageOf(error);

type Added = { addedPaths: string[]; failed: FailedFile[] };

/** Copies photos into the film; one that can't be read does not cost the others. */
export async function addPhotos(studio: Machine, film: string, { name, references }: Character, sources: readonly string[]): Promise<Added> {
  const folder = await ensureFolder(join(film, PHOTOS));
  const added: Added = { addedPaths: [], failed: [] };
  for (const [index, source] of sources.entries()) {
    try {
      const { extension, fill } = await readable(studio, source);
      const own = [...allowedInNames(withoutExtension(source))].slice(-LONGEST_NAME).join('');
      // The end of a name tells what a picture shows: a number goes before it.
      const file = await newFile(folder, `${nameStart(name)}_${references.length + index}`, `_${own}${extension}`, fill);
      added.addedPaths.push(`${PHOTOS}/${file}`);
    } catch (error) {
      added.failed.push({ name: basename(source), error: whyNot(source, error) });
    }
  }
  return added;
}
