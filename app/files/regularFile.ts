import { open, readFile, stat } from 'node:fs/promises';

/**
 * Opening a pipe waits until somebody writes into it, and holds up one of the few threads that all disks are read with;
 * a device may never end. So whatever lies under a name that others can give is looked at before it is opened.
 */
export async function refuseSpecialFile(path: string): Promise<void> {
  const found = await stat(path);
  if (!found.isFile() && !found.isDirectory()) throw new Error(`This is not an ordinary file: ${path}`);
}

/** Fails like `readFile` where there is no file, and at once where one could not be read to its end. */
export async function readRegular(path: string): Promise<Buffer> {
  await refuseSpecialFile(path);
  return readFile(path);
}

/** The first bytes of a file, or all of a shorter one. */
export async function readHead(path: string, length: number): Promise<Buffer> {
  await refuseSpecialFile(path);
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}
