import { isRefusal, messageOf } from '../../core/answers.ts';
import { hexId } from '../../core/ids.ts';
import { turns } from '../../core/turns.ts';
import type { Dict } from '../../core/values.ts';
import { folderKey } from '../../files/folderKey.ts';
import { pointless } from '../../net/orders.ts';
import { tellSaved } from '../outsideSaves.ts';
import type { LoadedProject } from '../records.ts';
import type { Results } from '../types.ts';
import { ANOTHER_FILM, isOtherFilm } from '../unsaved.ts';
import { newlyNamed } from './content.ts';
import { getDisplayInfo } from './displayInfo.ts';
import { keptFilm } from './keptFilm.ts';
import * as lock from './lock.ts';
import { isAsSeen, memoryOf, projectPath, stateOf } from './memory.ts';
import { readProject, restoreProject } from './read.ts';
import * as recovery from './recovery.ts';
import { writeProject, type Saved } from './write.ts';

/**
 * The only way to a project file. Whatever happens to one folder happens in turn, so that no save
 * slips between another writer's load and its save.
 */

export { uid } from '../../core/ids.ts';
export { clampGrade, clampTimeline, normalizeProject } from '../normalForm/index.ts';
export { PROJECT_FILE, SCHEMA_VERSION } from '../records.ts';
export { listBackups } from './backups.ts';
export { contentCounts, countShots } from './counts.ts';
export { getDisplayInfo, summaryOf, type DisplayInfo } from './displayInfo.ts';
export { checkLock, hasEnded, isHeldElsewhere, type LockRecord, type LockState } from './lock.ts';
export { revisionNow } from './memory.ts';
export { holdsFilm, lookAtFilm } from './read.ts';
export type { Saved } from './write.ts';

const inTurn = turns();

/**
 * Takes or refreshes the lock of a folder; forcing takes it from whoever has it. Answers false when another running
 * copy has it, and fails when it can't be written.
 */
export const acquireLock = (folder: string, options?: { force?: boolean }): Promise<boolean> =>
  inTurn(folderKey(folder), () => lock.acquireLock(folder, options));

/** Lets go of a folder once everything under way there is done. */
export const releaseLock = (folder: string): Promise<void> =>
  inTurn(folderKey(folder), () => {
    delete memoryOf(folder).opened;
    return lock.releaseLock(folder);
  });

/** Whether another film has taken the place of the one that is open in this folder. One that can't be reached just now has not. */
export async function isReplaced(folder: string): Promise<boolean> {
  const { opened, counts } = memoryOf(folder);
  const stateNow = (): Promise<string> => stateOf(projectPath(folder)).catch(() => '');
  // A long film is not read again for this after each result.
  const isKnown = opened === undefined || (counts?.id === opened && isAsSeen(folder, await stateNow()));
  return !isKnown && isOtherFilm({ id: opened }, { id: (await getDisplayInfo(folder)).filmId });
}

/** The id of the film that is open in a folder. */
export const openIn = (folder: string): string | undefined => memoryOf(folder).opened;

/** From now on the folder stands for the film that lies there, if it has taken the place of another. */
export async function makeRoom(folder: string): Promise<void> {
  if (await isReplaced(folder)) delete memoryOf(folder).opened;
}

/** The film of a folder. Whatever was begun for the one that is open there is not done to another. */
async function readOpen(folder: string): Promise<LoadedProject> {
  const project = await readProject(folder);
  if (isOtherFilm({ id: memoryOf(folder).opened }, project)) throw pointless(ANOTHER_FILM);
  return project;
}

export const loadProject = (folder: string): Promise<LoadedProject> =>
  inTurn(folderKey(folder), () => readOpen(folder));

async function named(folder: string, project: LoadedProject): Promise<LoadedProject> {
  if (!newlyNamed.has(project)) return project;
  const { id } = project;
  project.id ??= hexId();
  try {
    const saved = await writeProject(folder, project, project._rev);
    return saved.ok ? Object.assign(project, { _rev: saved._rev }) : await readProject(folder);
  } catch (error) {
    // It can be looked at all the same.
    console.warn(`[projectFile] new ids are not on disk yet: ${messageOf(error)}`);
    return Object.assign(project, { id });
  }
}

/** For whoever works on a film under its lock: ids that it lacked are in its file at once, so that everybody means the same shots. */
export const openFilm = (folder: string): Promise<LoadedProject> =>
  inTurn(folderKey(folder), async () => {
    const project = await named(folder, await readOpen(folder));
    memoryOf(folder).opened = project.id;
    return project;
  });

/**
 * Saves a project as a page holds it; it must stay as it is until the answer. `rev` is the `_rev` it
 * was loaded with: when the file has moved on since, nothing is written and the answer is stale.
 */
export const saveProject = (folder: string, project: object, rev?: string): Promise<Saved> =>
  inTurn(folderKey(folder), async () => {
    const saved = await writeProject(folder, project as Dict, rev);
    if (saved.ok && saved._rev !== rev) tellSaved(folder);
    return saved;
  });

/**
 * The time of the backup that has taken the place of this folder's lost or damaged film: answered once, so that the
 * user hears of it once, whoever's load it was that found the damage.
 */
export const takeRecovery = (folder: string): Promise<string | undefined> =>
  inTurn(folderKey(folder), () => recovery.takeRecovery(folder));

/** The same for somebody else: the user still has to hear of it. */
export const recoveryOf = (folder: string): Promise<string | undefined> =>
  inTurn(folderKey(folder), () => recovery.recoveryOf(folder));

/** What results have changed in a film since a revision; null where that is not known, or not all that has changed. */
export const resultsSince = (folder: string, rev: string): Promise<Results | null> =>
  inTurn(folderKey(folder), () => keptFilm.resultsSince(folder, rev));

export const restoreBackup = (folder: string, filename: string): Promise<LoadedProject> =>
  inTurn(folderKey(folder), async () => {
    if (await isReplaced(folder)) throw new Error(ANOTHER_FILM);
    return restoreProject(folder, filename);
  });

/**
 * Changes the project of a folder: loads it fresh, lets `change` work on it and saves it, with no
 * other writer in between. A change that throws or answers a refusal, be it only an `error`, leaves
 * the file as it was. It does not wait for anything, and may be asked again on a fresher project
 * when another running copy has saved meanwhile. One that is for `only` one shot puts another in its
 * place, as a load would leave it, and touches nothing else but what the film has cost and who tells it:
 * the next such change then need neither read a long film anew nor put all of it into words.
 */
export const changeProject = <T>(folder: string, change: (project: LoadedProject) => T, { only }: { only?: string } = {}): Promise<T> =>
  inTurn(folderKey(folder), async () => {
    for (;;) {
      const kept = only === undefined ? undefined : await keptFilm.take(folder);
      const project = kept?.project ?? (await readOpen(folder));
      const { _rev: rev } = project;
      const answer = change(project);
      if (answer instanceof Promise) throw new TypeError('A change of a project must not wait.');
      if (isRefusal(answer)) return answer;
      const saved = await writeProject(folder, project, rev, { settles: kept !== undefined, isByTool: true });
      if (!saved.ok) continue;
      if (saved._rev !== rev) tellSaved(folder);
      Object.assign(project, { _rev: saved._rev });
      if (only !== undefined) {
        const steps = [...(kept?.steps ?? []), { rev, shotId: only }];
        keptFilm.keep(folder, { project, steps });
      }
      return answer;
    }
  });
