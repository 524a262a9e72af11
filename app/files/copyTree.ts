import { copyFile, mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isFile } from './exists.ts';

/** Copies a folder and counts its files. Links are not followed: one may lead back to a parent. */
export async function copyTree(from: string, to: string, isLeftOut = (_path: string): boolean => false): Promise<number> {
  let copied = 0;
  await mkdir(to, { recursive: true });
  for (const entry of await readdir(from, { withFileTypes: true })) {
    const source = join(from, entry.name);
    const target = join(to, entry.name);
    if (isLeftOut(source)) continue;
    if (entry.isDirectory()) {
      copied += await copyTree(source, target, isLeftOut);
    } else if (entry.isFile() && (await isFile(source))) {
      // The folder may be in use; a temporary file may be gone since it was read.
      await copyFile(source, target);
      copied++;
    }
  }
  return copied;
}
