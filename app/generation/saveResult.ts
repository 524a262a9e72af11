import { stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { messageOf } from '../core/answers.ts';
import { mediaBaseName } from '../core/fileNames.ts';
import { idCharacters } from '../core/ids.ts';
import { isFolder } from '../files/exists.ts';
import { noRoomIn } from '../files/noRoom.ts';
import { ensureFolder, tryPlace } from '../files/wholeFile.ts';
import { downloadNewFile } from '../net/download.ts';
import { pointless } from '../net/orders.ts';
import type { Run, Web } from '../net/web.ts';
import { isHeldElsewhere, isReplaced } from '../project/projectFile/index.ts';

/** Where a result goes, and whose it is. */
export type Place = {
  projectFolder: string;
  shotId?: string;
  shotCode?: string;
  /** Tells this result from others of the same shot by its name. */
  fileSuffix?: string;
};

/** An order, as the log of paid work names it. */
export const describe = ({ label }: { label: string }, { shotCode, shotId }: Place): string =>
  [label, shotCode && `for ${shotCode}`, shotId && `(${shotId})`].filter(Boolean).join(' ');

/** Before anything is bought: what can't be kept in the film, or in its folder of `results`, would be paid for and lost. */
export async function refuseNowhere({ projectFolder }: Pick<Place, 'projectFolder'>, results?: string): Promise<void> {
  if (!projectFolder || !(await isFolder(projectFolder))) throw pointless('Project folder invalid');
  if (await isHeldElsewhere(projectFolder)) {
    throw pointless('Another copy of the studio works on this film now, so nothing was ordered. Open the film again to go on here.');
  }
  const noRoom = await noRoomIn(projectFolder);
  if (noRoom) throw pointless(noRoom);
  if (results === undefined) return;
  try {
    // The folder may belong to another account of this computer.
    await tryPlace(join(await ensureFolder(join(projectFolder, results)), 'result'));
  } catch (error) {
    throw pointless(`Nothing can be saved in the film’s folder “${results}”, so nothing was ordered. ${messageOf(error)}`);
  }
}

type Kind = {
  folder: string;
  extension: string;
  /** Opens the message about a result that is paid for and lost. */
  lost: string;
  /** How long the connection may stay silent. */
  timeoutMs?: number;
  /** Ends the name of a result that was made in another way. */
  mark?: string;
};

/** Smaller files hold nothing to see. */
const SMALLEST_BYTES = 512;

/** Fetches a result into the film's folder, under a name of its own. */
export async function saveResult(
  web: Web,
  url: string,
  { projectFolder, shotId = '', shotCode, fileSuffix = '' }: Place,
  { folder, extension, lost, timeoutMs, mark = '' }: Kind,
  { signal }: Pick<Run, 'signal'>,
): Promise<{ relativePath: string; absolutePath: string }> {
  const base = `${mediaBaseName(shotCode || 'shot', 40)}_${shotId.replace(/[^A-Za-z0-9_-]/g, '_')}${idCharacters(fileSuffix)}${mark}`;
  const into = (place: string): Promise<string> => downloadNewFile(web, url, { folder: place, base, extension }, { signal, timeoutMs });
  /** The film was renamed, moved or unplugged while the service was at work, and what it has paid for must not be lost. */
  const beside = async (): Promise<never> => {
    // It may have been a drive: where those are mounted, not everybody may write.
    const place = await tryPlace(projectFolder).then(() => dirname(projectFolder), () => tmpdir());
    throw new Error(`This film is no longer at ${projectFolder}. What was made for it is at ${join(place, await into(place))}.`);
  };
  if (await isReplaced(projectFolder)) return beside();
  const name = await into(join(projectFolder, folder)).catch(async (error: unknown) => {
    if (signal.aborted || (await isFolder(projectFolder))) throw error;
    return beside();
  });
  const absolutePath = join(projectFolder, folder, name);
  try {
    const { size } = await stat(absolutePath);
    if (size < SMALLEST_BYTES) throw new Error(`written file is too small (${size} bytes)`);
  } catch (error) {
    throw new Error(`${lost}: ${messageOf(error)}`, { cause: error });
  }
  return { relativePath: `${folder}/${name}`, absolutePath };
}
