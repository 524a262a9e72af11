import { realpath } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { messageOf, refuse, type Refusal } from '../core/answers.ts';
import { turns } from '../core/turns.ts';
import { folderKey } from '../files/folderKey.ts';
import { inTime, notAnswering } from '../files/inTime.ts';
import { createJobs, sharedJobs, type Ended, type Jobs, type Listed, type SharedJobs } from '../jobs/jobs.ts';
import { createHeartbeat } from './lockHeartbeat.ts';
import { acquireLock, releaseLock } from './projectFile/index.ts';

/** A film that somebody works on: the window, or an agent from outside. */
export type Film = {
  readonly folder: string;
  /** The long work of this holder. No two holders of a film run work of one name at a time. */
  readonly jobs: Jobs;
};

export type Films = {
  /**
   * Each holder gets a film of its own; the lock is there before it. `force` takes the lock from whoever has it. A folder
   * that links lead to has several names: all who hold it work under that of the first one.
   */
  hold(folder: string, options?: { force?: boolean }): Promise<Film | Refusal>;
  /** Ends this holder's work and waits for it. The last one out gives the lock back. */
  letGo(film: Film): Promise<void>;
  /** Lets go of every film, for all who hold one: the studio ends. */
  letGoOfAll(): Promise<void>;
  /** Whether anybody's work on any film is under way. */
  isBusy(): boolean;
};

/** A sleeping disk takes a few seconds to wake. */
export const ANSWER_WITHIN_MS = 10_000;

/** A drive that no longer answers keeps nobody from leaving its film. */
const RELEASE_WITHIN_MS = 3000;

const NOT_LOCKED = 'Could not acquire the project lock. The project was not opened.';

export const isRefused = (film: Film | Refusal): film is Refusal => 'ok' in film;

type Held = { folder: string; work: SharedJobs; holders: Set<Film> };

/** Hears what is under way on a film whenever that changes, and of work that has ended. */
export type Watch = (folder: string, now: Listed[], ended?: Ended) => void;

/** What hangs on a film hangs on its folder: its lock, its heartbeat, and the names of its long work. */
export function createFilms(warn: (folder: string) => void, watch: Watch = () => undefined): Films {
  const held = new Map<string, Held>();
  const keys = new WeakMap<Film, string>();
  const inTurn = turns();
  const { startLockHeartbeat, stopLockHeartbeat } = createHeartbeat(warn);

  const release = (folder: string): Promise<void> => Promise.race([releaseLock(folder), wait(RELEASE_WITHIN_MS, undefined, { ref: false })]);

  /** For a lock that was taken when nobody waited for it any more. */
  const releaseUnlessHeld = (key: string, folder: string): Promise<void> =>
    inTurn(key, async () => {
      if (!held.has(key)) await release(folder);
    });

  /** Answers why the lock of a folder can't be had. */
  async function lockRefusal(key: string, folder: string, force: boolean): Promise<Refusal | undefined> {
    const taking = acquireLock(folder, { force });
    try {
      const isTaken = await inTime(taking, ANSWER_WITHIN_MS);
      if (isTaken === undefined) void taking.then(() => releaseUnlessHeld(key, folder), () => undefined);
      return isTaken ? undefined : isTaken === false ? refuse(NOT_LOCKED) : notAnswering(folder);
    } catch (error) {
      return refuse(`${NOT_LOCKED} ${messageOf(error)}`);
    }
  }

  async function letGo(film: Film): Promise<void> {
    await film.jobs.leave();
    const key = keys.get(film)!;
    await inTurn(key, async () => {
      const holding = held.get(key);
      if (!holding?.holders.delete(film) || holding.holders.size) return;
      held.delete(key);
      stopLockHeartbeat(film.folder);
      await release(film.folder);
    });
  }

  const all = (): Film[] => [...held.values()].flatMap(({ holders }) => [...holders]);

  return {
    async hold(named, { force = false } = {}) {
      const real = await inTime(realpath(named).catch(() => named), ANSWER_WITHIN_MS);
      if (real === undefined) return notAnswering(named);
      const key = folderKey(real);
      return inTurn(key, async () => {
        const folder = held.get(key)?.folder ?? named;
        const refusal = await lockRefusal(key, folder, force);
        if (refusal) return refusal;
        const holding: Held = held.get(key) ?? { folder, work: sharedJobs((now, ended) => watch(folder, now, ended)), holders: new Set() };
        const film: Film = Object.freeze({ folder, jobs: createJobs(holding.work) });
        holding.holders.add(film);
        held.set(key, holding);
        keys.set(film, key);
        startLockHeartbeat(folder);
        return film;
      });
    },
    letGo,
    letGoOfAll: () => Promise.race([Promise.allSettled(all().map(letGo)), wait(ANSWER_WITHIN_MS, undefined, { ref: false })]).then(() => undefined),
    isBusy: () => all().some(({ jobs }) => jobs.isBusy()),
  };
}
