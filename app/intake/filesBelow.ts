import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { hasExtension } from '../core/mediaExtensions.ts';

/**
 * The files of a folder that have one of these extensions, with those of its subfolders when `deep`.
 * Hidden entries and links are passed over; so is a folder that can't be read, after `unreadable` heard why.
 */
export async function* filesBelow(
  folder: string,
  extensions: readonly string[],
  deep: boolean,
  unreadable: (folder: string, error: unknown) => void,
): AsyncGenerator<string> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((error: unknown) => {
    unreadable(folder, error);
    return [];
  });
  for (const entry of entries) {
    if (entry.name.startsWith('.')) continue;
    const path = join(folder, entry.name);
    if (entry.isDirectory() && deep) yield* filesBelow(path, extensions, deep, unreadable);
    else if (entry.isFile() && hasExtension(path, extensions)) yield path;
  }
}
