import { statfs } from 'node:fs/promises';
import { isFolder } from './exists.ts';

/** Enough for any result and the film that names it. */
const ROOM_BYTES = 50 * 2 ** 20;

/** Some drives don't tell, and claim to have no blocks at all. */
async function isFull(folder: string): Promise<boolean> {
  const drive = await statfs(folder).catch(() => null);
  return drive !== null && drive.blocks > 0 && drive.bavail * drive.bsize < ROOM_BYTES;
}

/** Asked before anything is paid for that is to be kept in these folders: why it would be lost; empty while it would not. */
export async function noRoomIn(...folders: readonly string[]): Promise<string> {
  for (const folder of folders) {
    if (!(await isFolder(folder))) return `${folder} is not reachable, so nothing further was ordered. Bring it back, then ask again.`;
    if (await isFull(folder)) return `The disk of ${folder} is full, so nothing further was ordered. Make room on it, then ask again.`;
  }
  return '';
}
