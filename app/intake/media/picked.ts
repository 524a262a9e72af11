import { realpath, stat } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import { filmFolder, sessionMark } from '../../session.ts';
import { messageOf } from '../../core/answers.ts';
import { forwardSlashes, mediaBaseName, withoutExtension } from '../../core/fileNames.ts';
import { timeStamp } from '../../core/ids.ts';
import { limited } from '../../core/limited.ts';
import { writeFlushed } from '../../files/atomicWrite.ts';
import { isWithin } from '../../files/isWithin.ts';
import { isSeeThrough } from '../../files/picture.ts';
import { smallJpeg } from '../../files/smallJpeg.ts';
import { ensureFolder, newFile } from '../../files/wholeFile.ts';
import { readSetting, SETTINGS } from '../../settings/settings.ts';
import type { Studio } from '../../studio.ts';
import { contentProblem, PICTURE } from '../../files/contents.ts';
import { foreignPicture, hasExtension, IMAGE_EXTS, MEDIA_EXTS } from '../../core/mediaExtensions.ts';
import type { PickedMedia } from '../types.ts';

/** Pictures and clips that stay where they are, except that very large pictures come in as smaller copies. */

const IMPORTS = 'imports';
const QUALITY = 88;
const AT_ONCE = 6;

type Shrinking = {
  /** The project folder. */
  folder: string;
  /** The size in bytes from which pictures are shrunk. */
  minBytes: number;
  maxDim: number;
};

/** `folders` are the names of the film's folder, which links may give several. */
export function resolveImagePath(path: string, folders: readonly string[]): PickedMedia {
  const own = folders.find((folder) => isWithin(folder, path));
  const way = own && relative(own, path);
  return { path: forwardSlashes(way || path), isRelative: Boolean(way), name: basename(path) };
}

/** What to shrink, by the settings; null when nothing is. */
function shrinkingOf(studio: Studio): Shrinking | null {
  const folder = filmFolder(studio.session);
  if (!folder || readSetting(studio, 'imageAutoResize') !== '1') return null;
  const number = (key: 'imageAutoResizeMinBytes' | 'imageAutoResizeMaxDim'): number => {
    const chosen = Number.parseInt(readSetting(studio, key), 10);
    return Number.isNaN(chosen) ? Number(SETTINGS[key]) : chosen;
  };
  return { folder, minBytes: number('imageAutoResizeMinBytes'), maxDim: number('imageAutoResizeMaxDim') };
}

/** Makes a smaller copy of a large picture and answers its path; null: the picture itself is to be used. */
export async function tryResizeImageOnImport(path: string, { folder, minBytes, maxDim }: Shrinking): Promise<string | null> {
  if (!hasExtension(path, IMAGE_EXTS)) return null;
  try {
    // A title or a cut-out would lie over the film in a white box.
    if ((await stat(path)).size < minBytes || (await isSeeThrough(path))) return null;
    const bytes = await smallJpeg(path, maxDim, QUALITY);
    const imports = await ensureFolder(join(folder, IMPORTS));
    const base = `${mediaBaseName(withoutExtension(path), 40)}_${timeStamp()}`;
    return join(imports, await newFile(imports, base, '.jpg', (copy) => writeFlushed(copy, bytes)));
  } catch (error) {
    console.warn('[image-resize] failed for', path, messageOf(error));
    return null;
  }
}

/** Takes in files the user chose, each on its own: one that can't be used says why. */
export async function bringIn(studio: Studio, paths: readonly string[]): Promise<PickedMedia[]> {
  const folder = filmFolder(studio.session);
  const shrinking = shrinkingOf(studio);
  const hasLeft = sessionMark(studio.session);
  // A system's dialog may answer the place that a link leads to.
  const folders = folder ? [folder, await realpath(folder).catch(() => folder)] : [];
  const inTurn = limited(AT_ONCE);

  async function resolveImagePathAsync(path: string): Promise<PickedMedia> {
    const media = resolveImagePath(path, folders);
    const problem = await mediaProblem(path);
    if (problem) return { ...media, problem };
    // The folder of a film that was closed meanwhile is no longer ours to write to.
    const copy = shrinking && !hasLeft() && (await tryResizeImageOnImport(path, shrinking));
    // Shots are called after what their user chose, not after its copy.
    return copy ? { ...resolveImagePath(copy, folders), name: media.name } : media;
  }
  return Promise.all(paths.map((path) => inTurn(() => resolveImagePathAsync(path))));
}

async function mediaProblem(path: string): Promise<string | null> {
  if (!hasExtension(path, MEDIA_EXTS)) return foreignPicture(basename(path)) || `“${basename(path)}” is neither a picture nor a clip.`;
  return hasExtension(path, IMAGE_EXTS) ? contentProblem(path, PICTURE) : null;
}
