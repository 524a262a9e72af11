import { rmSync, writeFileSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { atomicWriteSync } from '../files/atomicWrite.ts';

/** A virus scanner or an indexer may keep a file from being read for a moment. */
const READ_WAITS_MS = [0, 50, 250, 700];

const spareOf = (path: string): string => `${path}.tmp`;

/** The bytes of a file, or null when there is none. */
async function readWhole(path: string): Promise<Uint8Array | null> {
  let failure: unknown;
  for (const wait of READ_WAITS_MS) {
    await pause(wait);
    try {
      return await readFile(path);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
      failure = error;
    }
  }
  throw failure;
}

/**
 * Opens what the file holds. Bytes that `open` rejects are kept beside it for a recovery by
 * hand. A power cut while the file was written in place leaves it torn, but its whole image
 * beside it; without one, a fresh image takes its place.
 */
export async function openImage<Image>(path: string, open: (bytes?: Uint8Array) => Image): Promise<Image> {
  for (const candidate of [path, spareOf(path)]) {
    const bytes = await readWhole(candidate);
    if (!bytes) break;
    try {
      return open(bytes);
    } catch {
      await writeFile(`${candidate}.corrupt-${Date.now()}`, bytes, { flag: 'wx', flush: true });
    }
  }
  return open();
}

/** The bytes as they are now, for whoever only looks at them. */
export const readImage = async (path: string): Promise<Uint8Array | null> => (await readWhole(path)) ?? readWhole(spareOf(path));

export const isStored = (path: string, image: Uint8Array): Promise<boolean> =>
  readFile(path).then((bytes) => bytes.equals(image), () => false);

/** Replaces the file, or fails and leaves the old one as it was. */
export function writeImage(path: string, image: Uint8Array): void {
  try {
    atomicWriteSync(path, image, spareOf(path));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).syscall !== 'rename') throw error;
    // Some scanners let a file be written that they keep from being replaced.
    writeFileSync(spareOf(path), image, { flush: true });
    writeFileSync(path, image, { flush: true });
    rmSync(spareOf(path), { force: true });
  }
}
