import { posix, win32 } from 'node:path';
import { firstExecutable } from '../../platform/firstExecutable.ts';

/** A program started from the macOS desktop does not get the search path of a terminal. */
const MAC_FOLDERS = ['/opt/homebrew/bin', '/usr/local/bin', '/opt/local/bin'];
/** The usual copy there can't draw subtitles. This one can, and lies beside the search path. */
const MAC_FULL = ['/opt/homebrew/opt/ffmpeg-full/bin', '/usr/local/opt/ffmpeg-full/bin'];

export function ffmpegPlaces(system: NodeJS.Platform, env: NodeJS.ProcessEnv): string[] {
  const isWindows = system === 'win32';
  const path = (isWindows ? (env.Path ?? env.PATH) : env.PATH) ?? '';
  const folders = path.split(isWindows ? ';' : ':').filter((folder) => folder !== '');
  if (isWindows) return folders.map((folder) => win32.join(folder, 'ffmpeg.exe'));
  return (system === 'darwin' ? [...MAC_FULL, ...folders, ...MAC_FOLDERS] : folders).map((folder) => posix.join(folder, 'ffmpeg'));
}

export const findFfmpeg = (system: NodeJS.Platform, env: NodeJS.ProcessEnv): string | null =>
  firstExecutable(ffmpegPlaces(system, env)) ?? null;
