import { access, constants, readFile, rm } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join, posix, win32 } from 'node:path';
import { uid } from '../core/ids.ts';
import { run, windowsProgram } from './commands.ts';

/** The standard folders of the person at the machine, and the program's own. */
export type Folders = {
  /** Where programs keep their data, one folder each. */
  appData: string;
  home: string;
  documents: string;
  pictures: string;
  videos: string;
  temp: string;
  /** The folder the program lies in, with its pages, templates and packages. */
  program: string;
};

type PersonalFolders = Omit<Folders, 'temp' | 'program'>;

/**
 * `moved` is where the system notes folders that lie elsewhere than usual: the text of
 * `user-dirs.dirs` on Linux, the exported registry key "User Shell Folders" on Windows.
 */
export function standardFolders(
  system: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
  home: string,
  moved = '',
): PersonalFolders {
  if (system === 'win32') {
    const folder = (name: string, usual: string): string => {
      const path = registryText(moved, name).replace(/%([^%]+)%/g, (whole, variable: string) => env[variable] ?? whole);
      return win32.isAbsolute(path) ? path : win32.join(home, usual);
    };
    return {
      appData: env.APPDATA || win32.join(home, 'AppData', 'Roaming'),
      home,
      documents: folder('Personal', 'Documents'),
      pictures: folder('My Pictures', 'Pictures'),
      videos: folder('My Video', 'Videos'),
    };
  }
  if (system === 'darwin') {
    const folder = (name: string): string => posix.join(home, name);
    return {
      appData: folder('Library/Application Support'),
      home,
      documents: folder('Documents'),
      pictures: folder('Pictures'),
      videos: folder('Movies'),
    };
  }
  const folder = (name: string, usual: string): string => {
    const written = new RegExp(`^\\s*XDG_${name}_DIR="(.*)"`, 'm').exec(moved)?.[1] ?? '';
    const path = written.replace(/\\(.)/g, '$1').replace(/^\$HOME(?=\/|$)/, () => home);
    return posix.isAbsolute(path) ? posix.resolve(path) : posix.join(home, usual);
  };
  return {
    appData: configFolder(env, home),
    home,
    documents: folder('DOCUMENTS', 'Documents'),
    pictures: folder('PICTURES', 'Pictures'),
    videos: folder('VIDEOS', 'Videos'),
  };
}

const configFolder = (env: NodeJS.ProcessEnv, home: string): string =>
  env.XDG_CONFIG_HOME && posix.isAbsolute(env.XDG_CONFIG_HOME) ? env.XDG_CONFIG_HOME : posix.join(home, '.config');

/** A text value of an exported registry key; expandable ones are written as UTF-16 in hexadecimal. */
function registryText(exported: string, name: string): string {
  const value = new RegExp(`^"${name}"=(?:"(.*)"|hex\\(2\\):([\\da-f,\\\\\\s]*))`, 'm').exec(exported);
  if (value?.[1] !== undefined) return value[1].replace(/\\(.)/g, '$1');
  return Buffer.from(value?.[2]?.replace(/[^\da-f]/g, '') ?? '', 'hex').toString('utf16le').replaceAll('\0', '');
}

/** Newer systems keep their usual one in memory, which a long film would fill. */
export const temporaryFolder = (system: NodeJS.Platform, { TMPDIR, TMP, TEMP }: NodeJS.ProcessEnv, usual: string): string =>
  system === 'linux' && !(TMPDIR || TMP || TEMP) ? '/var/tmp' : usual;

export async function findFolders(program: string): Promise<Folders> {
  const home = homedir();
  // Without such notes every folder lies where it usually does.
  const moved = await movedFolders(process.platform, process.env, home).catch(() => '');
  const large = temporaryFolder(process.platform, process.env, tmpdir());
  const temp = await access(large, constants.W_OK).then(() => large, () => tmpdir());
  return { ...standardFolders(process.platform, process.env, home, moved), temp, program };
}

async function movedFolders(system: NodeJS.Platform, env: NodeJS.ProcessEnv, home: string): Promise<string> {
  if (system === 'darwin') return '';
  if (system !== 'win32') return readFile(posix.join(configFolder(env, home), 'user-dirs.dirs'), 'utf8');
  // Exported, not queried: what `reg query` prints has lost every letter the console cannot show.
  const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';
  const file = join(tmpdir(), `zemro-folders-${uid()}.reg`);
  try {
    await run({ program: windowsProgram(env, 'reg.exe'), args: ['export', key, file, '/y'] });
    return await readFile(file, 'utf16le');
  } finally {
    await rm(file, { force: true });
  }
}
