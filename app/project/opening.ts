import { setTimeout as wait } from 'node:timers/promises';
import { leaveProject, filmFolder, openProjectIn } from '../session.ts';
import { answering, messageOf, refuse, type Refusal } from '../core/answers.ts';
import { turns } from '../core/turns.ts';
import { folderKey } from '../files/folderKey.ts';
import { isFolder } from '../files/exists.ts';
import { inTime, isAnswering, notAnswering } from '../files/inTime.ts';
import type { Studio } from '../studio.ts';
import { createHeartbeat } from './lockHeartbeat.ts';
import { acquireLock, checkLock, hasEnded, releaseLock } from './projectFile/index.ts';
import type { OpenOptions, Opening } from './types.ts';

/** A sleeping disk takes a few seconds to wake. */
const ANSWER_WITHIN_MS = 10_000;

/** A drive that no longer answers keeps nobody from leaving its film. */
const RELEASE_WITHIN_MS = 3000;

const NOT_LOCKED = 'Could not acquire the project lock. The project was not opened.';

/** Keeps the list of films up to date; a film that is open or saved stays so when that fails. */
export function touchLink(change: () => void): void {
  try {
    change();
  } catch (error) {
    console.warn(`[projects] the list of projects was not updated: ${messageOf(error)}`);
  }
}

/**
 * Opens films, one at a time, each under the lock of its folder. `force` takes the lock from whoever
 * has it, once the user has agreed.
 */
export function createOpening(studio: Studio) {
  const { database, session } = studio;
  const inTurn = turns();
  const { startLockHeartbeat, stopLockHeartbeat } = createHeartbeat((folderPath) =>
    studio.send('project:lockWarning', { folderPath }),
  );

  studio.onLeaveProject.add(async (folder) => {
    stopLockHeartbeat(folder);
    await Promise.race([releaseLock(folder), wait(RELEASE_WITHIN_MS, undefined, { ref: false })]);
  });

  /** Answers why the lock of a folder can't be had. */
  async function lockRefusal(folder: string, force: boolean): Promise<Refusal | undefined> {
    const taking = acquireLock(folder, { force });
    try {
      const isTaken = await inTime(taking, ANSWER_WITHIN_MS);
      if (isTaken === undefined) void taking.then(() => letGoUnlessOpen(folder), () => undefined);
      return isTaken ? undefined : isTaken === false ? refuse(NOT_LOCKED) : notAnswering(folder);
    } catch (error) {
      return refuse(`${NOT_LOCKED} ${messageOf(error)}`);
    }
  }

  /** For a lock that was taken when nobody waited for it any more. */
  async function letGoUnlessOpen(folder: string): Promise<void> {
    if (folderKey(filmFolder(session) ?? '') !== folderKey(folder)) await releaseLock(folder);
  }

  /** Runs one at a time: two that overlap would leave a folder locked that is not open. */
  async function enter(id: number, folder: string, force: boolean): Promise<Opening> {
    const user = session.current;
    const refusal = await lockRefusal(folder, force);
    if (refusal) return refusal;
    if (!user || session.current !== user) {
      await releaseLock(folder);
      return refuse('No session');
    }
    const before = user.projectFolder;
    // Called while the session still names the film that is left.
    const left = before && folderKey(before) !== folderKey(folder) ? leaveProject(studio) : undefined;
    openProjectIn(session, folder, id);
    startLockHeartbeat(folder);
    await left;
    touchLink(() => {
      const link = database.getProjectLink(id);
      if (link) database.updateProjectLink(id, link);
    });
    return { ok: true };
  }

  async function open(id: number): Promise<Opening> {
    const folder = database.getProjectLink(id)?.folder_path;
    if (folder === undefined) return refuse('Project link not found');
    if (!(await isAnswering(folder, ANSWER_WITHIN_MS))) return notAnswering(folder);
    if (!(await isFolder(folder))) return refuse(`Folder no longer exists: ${folder}`);
    if (!session.current) return refuse('No session');
    const lock = await inTime(checkLock(folder), ANSWER_WITHIN_MS);
    if (!lock) return notAnswering(folder);
    if (!lock.ok) {
      const { pid, host } = lock.conflict;
      return refuse(
        `Project is already open in another window (PID ${pid} on ${host}, locked ${lock.ageSeconds}s ago). ` +
          'Close that instance first, or wait a few minutes for the lock to expire.',
      );
    }
    if (lock.stale && !hasEnded(lock.stale)) {
      const holder = `PID ${lock.stale.pid} on ${lock.stale.host}`;
      const error = `This project's lock looks stale (last held by ${holder}) — but it may still be open elsewhere.`;
      return { ...refuse(error), stale: true };
    }
    return inTurn('', () => enter(id, folder, lock.stale !== undefined));
  }

  async function openForce(id: number): Promise<Opening> {
    const folder = database.getProjectLink(id)?.folder_path;
    return folder && session.current && (await isAnswering(folder, ANSWER_WITHIN_MS)) && (await isFolder(folder))
      ? inTurn('', () => enter(id, folder, true))
      : refuse('Cannot open: link or folder missing');
  }

  return (id: number, options?: OpenOptions | null, force = false): Promise<Opening> =>
    answering(async () => {
      const answer = await (force ? openForce(id) : open(id));
      if (answer.ok && !options?.stay) await studio.show('storyboard');
      return answer;
    });
}
