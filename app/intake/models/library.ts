/*
 * Lists, imports and removes 3D model files in one folder and stores a picture for each in a
 * subfolder. No index is kept: the folder itself is read at each listing, and a picture belongs to
 * a model by name alone. Names given by pages pass through modelName before a path is built from
 * them, and an unfit one throws.
 */
import { readdir, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { messageOf, refuse, type Answer } from '../../core/answers.ts';
import { forwardSlashes, lastPathPart, withoutExtension } from '../../core/fileNames.ts';
import { asText } from '../../core/values.ts';
import { writeFlushed } from '../../files/atomicWrite.ts';
import { ifThere } from '../../files/ifThere.ts';
import { copyOf, ensureFolder, replaceFile } from '../../files/wholeFile.ts';
import { contentProblem, MODEL } from '../../files/contents.ts';
import { hasExtension, MODEL_EXTS } from '../../core/mediaExtensions.ts';
import { imageOf } from '../media/dataUrl.ts';
import type { FailedFile, ImportedModels, Lib3dItem, SavedModelThumb } from '../types.ts';
import { detectCategory } from './category.ts';

/** The 3D models of this installation: one flat folder, each model known by its file name. */

export const THUMBS = '_thumbs';

/**
 * Car.GLB has its picture in Car.png. Listing, removing and saving must all use this, or pictures
 * lose their models.
 */
const thumbName = (model: string): string => `${withoutExtension(model)}.png`;

/** The name of a model as pages send it; only the last part counts, so that none leads out of the library. */
function modelName(given: unknown): string {
  // “../../City Pack/Car.GLB” comes down to Car.GLB, and “..” fails the check of the extension
  // below.
  const name = lastPathPart(asText(given));
  if (!hasExtension(name, MODEL_EXTS)) throw new Error(`“${name}” is not a 3D model.`);
  return name;
}

export async function listModels(library: string): Promise<Lib3dItem[]> {
  // Without a folder of pictures the set is empty and the models are listed without any. The
  // library folder itself must exist, as the next read is not guarded.
  const thumbs = new Set(await ifThere(readdir(join(library, THUMBS))));
  const names = (await readdir(library)).filter((name) => hasExtension(name, MODEL_EXTS));
  const items = names.map(async (name): Promise<Lib3dItem | null> => {
    const path = join(library, name);
    const file = await ifThere(stat(path));
    // Drops folders that are named like a model, and files that went away after the names were
    // read.
    if (!file?.isFile()) return null;
    const thumb = thumbs.has(thumbName(name)) ? forwardSlashes(join(library, THUMBS, thumbName(name))) : null;
    return { name, path: forwardSlashes(path), size: file.size, thumb, category: detectCategory(name) };
  });
  return (await Promise.all(items)).filter((item) => item !== null);
}

/** Fills a new file of the library with a model from elsewhere. */
export const copyOfModel = (source: string) => async (path: string): Promise<void> => {
  // The content is checked before anything is written to the new path, so an extension alone does
  // not make a model.
  const problem = await contentProblem(source, MODEL);
  if (problem) throw new Error(problem);
  await copyOf(source)(path);
};

/** Takes in models under their own names; an earlier model of a name is replaced. */
export async function importModels(library: string, sources: readonly string[]): Promise<ImportedModels> {
  const names: string[] = [];
  const failed: FailedFile[] = [];
  // One after another, so that of two sources with the same name the later one stays. Both are
  // counted.
  for (const source of sources) {
    const name = basename(source);
    try {
      await replaceFile(join(library, modelName(name)), copyOfModel(source));
      names.push(name);
    } catch (error) {
      failed.push({ name, error: messageOf(error) });
    }
  }
  // The refusal needs a first failure, so sources must not be empty.
  return names.length ? { ok: true, count: names.length, names, failed } : refuse(failed[0]!.error);
}

export async function removeModel(library: string, given: unknown): Promise<Answer> {
  const name = modelName(given);
  // With force a missing file is no error: removing a model that is already gone still answers ok.
  await rm(join(library, name), { force: true });
  await rm(join(library, THUMBS, thumbName(name)), { force: true });
  return { ok: true };
}

export async function saveModelThumb(library: string, given: unknown, dataUrl: unknown): Promise<SavedModelThumb> {
  const image = imageOf(dataUrl);
  // Only plain types such as png or jpeg pass; svg+xml is turned away for its plus sign.
  if (!image || /\W/.test(image.type)) return { ok: false };
  const folder = await ensureFolder(join(library, THUMBS));
  const path = join(folder, thumbName(modelName(given)));
  await replaceFile(path, (hidden) => writeFlushed(hidden, image.bytes));
  return { ok: true, path: forwardSlashes(path) };
}
