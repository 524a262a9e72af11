import { chmod, copyFile, mkdir, open, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { randomBase36 } from '../core/ids.ts';
import { isHeld, moveOver, replaceForGood, replaceWith } from './atomicWrite.ts';
import { createFresh } from './createFresh.ts';
import { removeLeftovers } from './temporaryFolder.ts';

/**
 * Files that are there whole or not at all: each is written under a hidden name beside its place and
 * gets its own name once the disk has it, so that a crash or a full disk leaves no half file behind.
 */

/** Writes the file to the path it is given, which ends as the file's name will: programs read the format from it. */
type Fill = (path: string) => Promise<unknown>;

/** Makes a folder inside one that exists: what was on a drive that is gone is not made up anew. */
export async function ensureFolder(path: string): Promise<string> {
  await mkdir(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EEXIST') throw error;
  });
  return path;
}

/** The same for folders in one another, named by the way from the first to the last. */
export async function ensureFolders(from: string, way: string): Promise<string> {
  let folder = from;
  for (const name of way.split('/')) folder = await ensureFolder(join(folder, name));
  return folder;
}

export async function whole<T>(
  folder: string,
  extension: string,
  fill: Fill,
  publish: (hidden: string) => Promise<T>,
): Promise<T> {
  const hidden = join(folder, `.${randomBase36(12)}.tmp${extension}`);
  try {
    await fill(hidden);
    return await publish(hidden);
  } catch (error) {
    await rm(hidden, { force: true }).catch(() => undefined);
    throw error;
  }
}

/** Takes a name nobody has, then puts the finished file there. */
async function claim(hidden: string, path: string): Promise<void> {
  await (await open(path, 'wx')).close();
  try {
    await replaceForGood(hidden, path);
  } catch (error) {
    await rm(path, { force: true }).catch(() => undefined);
    throw error;
  }
}

/** Adds a file under the first free name of a folder and answers that name. */
export const newFile = (folder: string, base: string, extension: string, fill: Fill, isTaken?: (name: string) => boolean): Promise<string> =>
  whole(folder, extension, fill, (hidden) =>
    createFresh((name) => claim(hidden, join(folder, name)), base, extension, isTaken),
  );

/** Adds a file under exactly this name; fails with EEXIST when it is taken. */
export const addFile = (path: string, fill: Fill): Promise<void> =>
  whole(dirname(path), extname(path), fill, (hidden) => claim(hidden, path));

/** For what can be made or fetched again: a power cut may bring the old file back. */
export const replaceFile = (path: string, fill: Fill): Promise<void> =>
  whole(dirname(path), extname(path), fill, (hidden) => replaceWith(hidden, path));

/** Copies may look as old as what they were made of, so films have names of their own. */
const FILM = '.film';
const isUnfinishedFilm = (name: string): boolean => /^\.[0-9a-z]{12}\.tmp\.film\.\w+$/.test(name);

/** Begins a film, and makes room for it: what a crash has left of an earlier one is as large. */
async function beginFilm(hidden: string): Promise<void> {
  await writeFile(hidden, '');
  const { mtimeMs } = await stat(hidden);
  await removeLeftovers(dirname(hidden), isUnfinishedFilm, mtimeMs);
}

/**
 * The same for films, which take long to make. Where the old file can't be replaced, since a player has it open, the new one
 * gets a free name beside it. Answers its path.
 */
export const replaceOrAdd = (path: string, fill: Fill, replace = moveOver): Promise<string> =>
  whole(dirname(path), FILM + extname(path), (hidden) => beginFilm(hidden).then(() => fill(hidden)), async (hidden) => {
    try {
      await replace(hidden, path);
      return path;
    } catch (error) {
      if (!isHeld(error)) throw error;
      const [folder, extension] = [dirname(path), extname(path)];
      const isOld = (name: string): boolean => name === basename(path);
      return join(folder, await createFresh((name) => claim(hidden, join(folder, name)), basename(path, extension), extension, isOld));
    }
  });

/** Fails where no file can be written: better learnt before long work than after it. */
export const tryPlace = (path: string): Promise<void> =>
  whole(dirname(path), extname(path), (hidden) => writeFile(hidden, ''), (hidden) => rm(hidden));

/** Waits until the disk has what another program wrote. */
export async function flush(path: string): Promise<void> {
  const file = await open(path, 'r+');
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/** Fills a new file with the content of another. */
export const copyOf = (source: string): Fill => async (path) => {
  await copyFile(source, path);
  // A copy from a write-protected disc would be protected too, and could never be replaced.
  await chmod(path, 0o644);
  await flush(path);
};
