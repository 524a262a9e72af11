import { access } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { messageOf } from '../../core/answers.ts';
import { lastPathPart } from '../../core/fileNames.ts';
import type { Dict } from '../../core/values.ts';
import { atomicWrite, replaceForGood, unfinished, writeFlushed } from '../../files/atomicWrite.ts';
import { isFile } from '../../files/exists.ts';
import { isAnswering } from '../../files/inTime.ts';
import { readRegular } from '../../files/regularFile.ts';
import { normalizeProject } from '../normalForm/index.ts';
import { SCHEMA_VERSION, type LoadedProject, type Project } from '../records.ts';
import { futureLast, listBackups, writeBackup } from './backups.ts';
import { digestOf, isNewerFormat, projectIn, textOf } from './content.ts';
import { isHeldElsewhere, refuseForeignLock } from './lock.ts';
import {
  asRead, findProject, memoryOf, movesOn, projectPath, seenIn, setAside, unreachable,
} from './memory.ts';
import { noteRecovery } from './recovery.ts';

type UsableBackup = { project: Project; content: Buffer; timestamp: string };

/**
 * The newest backup that opens; one that does not must never take the place of a damaged file. What
 * keeps the others from opening is added to `troubles`.
 */
async function newestUsableBackup(folder: string, troubles: unknown[]): Promise<UsableBackup | undefined> {
  try {
    for (const { path, timestamp } of futureLast(await listBackups(folder), (backup) => Date.parse(backup.timestamp))) {
      try {
        const content = await readRegular(path);
        return { project: await projectIn(content), content, timestamp };
      } catch (error) {
        troubles.push(error);
      }
    }
  } catch (error) {
    troubles.push(error);
  }
  return undefined;
}

/** Whether there is a film in a folder: its file, or a backup that takes its place when it is opened. */
export async function holdsFilm(folder: string): Promise<boolean> {
  if (!folder || !(await isAnswering(folder))) return false;
  return (await isFile(projectPath(folder))) || (await newestUsableBackup(folder, [])) !== undefined;
}

/** A film as its folder holds it, for whoever only looks: nothing is repaired there. */
export async function lookAtFilm(folder: string): Promise<Project> {
  const { content } = await findProject(folder);
  const troubles: unknown[] = [];
  try {
    if (content) return await projectIn(content);
  } catch (error) {
    troubles.push(error);
  }
  const backup = await newestUsableBackup(folder, troubles);
  if (backup) return backup.project;
  if (troubles.length) throw troubles[0];
  throw new Error(`There is no film in this folder: ${folder}`);
}

async function recover(folder: string, backup: UsableBackup, damaged: Buffer | undefined): Promise<LoadedProject> {
  const { content: now } = await findProject(folder);
  // Another running copy was quicker.
  if (now && !damaged?.equals(now)) return readProject(folder);
  // Also one from before the film had its id is a state of this film.
  backup.project.id ??= memoryOf(folder).opened;
  // While the damaged file cannot be replaced, every load comes here again.
  const isNews = memoryOf(folder).seen?.rev !== (damaged ? digestOf(damaged) : '');
  if (isNews) memoryOf(folder).recovered = backup.timestamp;
  if (!(await isHeldElsewhere(folder))) {
    const temporary = unfinished(projectPath(folder));
    try {
      await writeFlushed(temporary, backup.content);
      if (isNews) await noteRecovery(folder, backup.timestamp);
      if (now) await setAside(folder);
      await replaceForGood(temporary, projectPath(folder));
    } catch (error) {
      // The film opens all the same; its next save writes it.
      console.warn(`[projectFile] recovered, but not on disk yet: ${messageOf(error)}`);
    }
  }
  return asRead(folder, backup.project, seenIn(await findProject(folder)));
}

/** The project of a folder in order; a lost or damaged file is replaced by the newest usable backup. */
export async function readProject(folder: string): Promise<LoadedProject> {
  const found = await findProject(folder);
  const { content } = found;
  const troubles: unknown[] = [];
  if (content) {
    try {
      const seen = seenIn(found);
      return asRead(folder, await projectIn(content), seen);
    } catch (error) {
      if (isNewerFormat(error)) throw error;
      troubles.push(error);
    }
  }
  if ((content || memoryOf(folder).seen?.rev) && (await movesOn(folder, found.state))) return readProject(folder);
  const backup = await newestUsableBackup(folder, troubles);
  if (backup) return recover(folder, backup, content);
  if (troubles.length > 0) throw troubles[0];

  // A sleeping drive must not look like a new, empty film, which would then be saved over the real one.
  const isThere = await access(folder).then(() => true, () => false);
  if (!isThere || memoryOf(folder).seen?.rev) throw unreachable(folder);
  const project = normalizeProject({ schemaVersion: SCHEMA_VERSION, name: basename(resolve(folder)) });
  return Object.assign(project, { _rev: '' });
}

/** Puts a backup in the place of the project file, which is kept as a protected backup. */
export async function restoreProject(folder: string, filename: string): Promise<LoadedProject> {
  await refuseForeignLock(folder, 'restoring');
  const backup = (await listBackups(folder)).find((entry) => entry.filename === lastPathPart(filename));
  if (!backup) throw new Error('Backup nicht gefunden');
  const content = await readRegular(backup.path);
  const project = await projectIn(content).catch((error: unknown) => {
    throw isNewerFormat(error) ? error : new Error('This backup is damaged and was not restored.', { cause: error });
  });
  const { content: replaced } = await findProject(folder);
  if (replaced) await writeBackup(folder, replaced, 'pre-restore');
  // Also one from before the film had its id is a state of this film.
  const id = (replaced && (await projectIn(replaced).then((film) => film.id, () => undefined))) ?? memoryOf(folder).opened;
  if (id && project.id !== id) {
    project.id = id;
    await atomicWrite(projectPath(folder), JSON.stringify({ ...(JSON.parse(textOf(content)) as Dict), id }, null, 2));
  } else await atomicWrite(projectPath(folder), content);
  delete memoryOf(folder).written;
  return asRead(folder, project, seenIn(await findProject(folder)));
}
