import { posix, resolve } from 'node:path';
import { lastPathPart, mediaBaseName, withoutExtension } from '../../core/fileNames.ts';
import { timeStamp } from '../../core/ids.ts';
import { isSafeRelPath } from '../../core/values.ts';
import { isFile } from '../../files/exists.ts';
import { mediaFile } from '../../files/mediaFile.ts';
import { ensureFolders } from '../../files/wholeFile.ts';
import { extractVideoPoster } from '../../render/ffmpeg/probes.ts';

/** What a clip's frame is called that lies beside it. */
export const posterBeside = (clip: string): string => posix.join(posix.dirname(clip), `${withoutExtension(clip)}_poster.jpg`);

const outsidePoster = (clip: string): string => `video-frames/${mediaBaseName(withoutExtension(lastPathPart(clip)), 48)}_${timeStamp()}.jpg`;

/** An early frame of a clip, as a picture in the film; nothing where none can be had. */
export async function posterOf(program: string | null, folder: string, clip: string): Promise<string | undefined> {
  const isOwn = isSafeRelPath(clip);
  const picture = isOwn ? posterBeside(clip) : outsidePoster(clip);
  if (isOwn && (await isFile(resolve(folder, picture)))) return picture;
  const file = program && (await mediaFile(folder, clip, 'clip'));
  if (!file) return undefined;
  await ensureFolders(folder, posix.dirname(picture));
  return (await extractVideoPoster(program, file, resolve(folder, picture))) ? picture : undefined;
}
