import { copyFile, mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isFile } from './exists.ts';

/**
 * Copies a folder and counts its files. Links are not followed: one may lead back to a parent. `nameOf` gives what lies
 * there its name in the copy, where nothing else of that folder may have it.
 */
export async function copyTree(
  from: string,
  to: string,
  isLeftOut = (_path: string): boolean => false,
  nameOf = (name: string, _others: ReadonlySet<string>): string => name,
): Promise<number> {
  let copied = 0;
  await mkdir(to, { recursive: true });
  const entries = await readdir(from, { withFileTypes: true });
  const names = new Set(entries.map(({ name }) => name));
  for (const entry of entries) {
    const source = join(from, entry.name);
    const target = join(to, nameOf(entry.name, names));
    if (isLeftOut(source)) continue;
    if (entry.isDirectory()) {
      copied += await copyTree(source, target, isLeftOut, nameOf);
    } else if (entry.isFile() && (await isFile(source))) {
      // The folder may be in use; a temporary file may be gone since it was read.
      await copyFile(source, target);
      copied++;
    }
  }
  return copied;
}
