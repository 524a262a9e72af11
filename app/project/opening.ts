import { isSameFolder, leaveProject, openProjectIn } from '../session.ts';
import { answering, messageOf, refuse } from '../core/answers.ts';
import { turns } from '../core/turns.ts';
import { isFolder } from '../files/exists.ts';
import { inTime, isAnswering, notAnswering } from '../files/inTime.ts';
import type { Studio } from '../studio.ts';
import { ANSWER_WITHIN_MS, isRefused } from './films.ts';
import { checkLock, hasEnded, isReplaced, makeRoom } from './projectFile/index.ts';
import type { OpenOptions, Opening } from './types.ts';

/** Keeps the list of films up to date; a film that is open or saved stays so when that fails. */
export function touchLink(change: () => void): void {
  try {
    change();
  } catch (error) {
    console.warn(`[projects] the list of projects was not updated: ${messageOf(error)}`);
  }
}

/**
 * Opens films in the window, one at a time, each under the lock of its folder. `force` takes the lock from whoever
 * has it, once the user has agreed.
 */
export function createOpening(studio: Studio) {
  const { database, films, session } = studio;
  const inTurn = turns();

  /** Runs one at a time: two that overlap would leave a folder locked that is not open. */
  async function enter(id: number, folder: string, force: boolean): Promise<Opening> {
    const user = session.current;
    // Its folder may have been renamed since, and another film lie there.
    if (isSameFolder(session.film?.folder, folder) && (await isReplaced(folder))) await leaveProject(studio);
    // An agent that is not at work there hears of it with its next call.
    if (!films.isBusy()) await makeRoom(folder);
    const film = await films.hold(folder, { force });
    if (isRefused(film)) return film;
    if (!user || session.current !== user) {
      await films.letGo(film);
      return refuse('No session');
    }
    const before = session.film;
    if (before && isSameFolder(before.folder, film.folder)) {
      // What is under way there goes on.
      openProjectIn(session, before, id);
      await films.letGo(film);
    } else {
      const left = before ? leaveProject(studio) : undefined;
      openProjectIn(session, film, id);
      await left;
    }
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
