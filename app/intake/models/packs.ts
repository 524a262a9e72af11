import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { messageOf, refuse } from '../../core/answers.ts';
import { isDict, type Dict } from '../../core/values.ts';
import { mediaFile } from '../../files/mediaFile.ts';
import { readRegular } from '../../files/regularFile.ts';
import { addFile, copyOf, ensureFolder } from '../../files/wholeFile.ts';
import { MODEL_EXTS } from '../../core/mediaExtensions.ts';
import { filesBelow } from '../filesBelow.ts';
import type { FailedFile, ImportedPack } from '../types.ts';
import { copyOfModel, THUMBS } from './library.ts';

async function readManifest(pack: string): Promise<Dict | null> {
  try {
    const manifest: unknown = JSON.parse((await readRegular(join(pack, 'pack.json'))).toString());
    return isDict(manifest) ? manifest : null;
  } catch {
    // Most packs have none, and the name of the folder does as well.
    return null;
  }
}

/** The pictures of a pack's models, as far as the library has none; a model can do without. */
async function copyThumbs(pack: string, library: string): Promise<void> {
  const names = await readdir(join(pack, THUMBS)).catch(() => []);
  if (!names.length) return;
  const folder = await ensureFolder(join(library, THUMBS));
  const known = new Set(await readdir(folder));
  for (const name of names) {
    const picture = known.has(name) ? undefined : await mediaFile(join(pack, THUMBS), name, 'picture');
    if (picture) await addFile(join(folder, name), copyOf(picture));
  }
}

/** Copies all models of a folder and its subfolders into the library, which keeps what it has. */
export async function importPack(library: string, pack: string): Promise<ImportedPack> {
  const failed: FailedFile[] = [];
  const sources: string[] = [];
  const note = (folder: string, error: unknown): void => void failed.push({ name: basename(folder), error: messageOf(error) });
  for await (const path of filesBelow(pack, MODEL_EXTS, true, note)) sources.push(path);
  if (!sources.length) {
    return refuse(failed[0] ? `Could not read the folder: ${failed[0].error}` : 'No GLB/GLTF files found in folder');
  }

  const known = new Set(await readdir(library));
  let count = 0;
  let skipped = 0;
  for (const source of sources) {
    const name = basename(source);
    try {
      if (known.has(name)) {
        skipped += 1;
        continue;
      }
      await addFile(join(library, name), copyOfModel(source));
      known.add(name);
      count += 1;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') skipped += 1;
      else failed.push({ name, error: messageOf(error) });
    }
  }
  await copyThumbs(pack, library).catch((error: unknown) => console.warn('[3d-library]', messageOf(error)));
  return { ok: true, count, skipped, failed, manifest: await readManifest(pack), folderName: basename(pack) };
}
