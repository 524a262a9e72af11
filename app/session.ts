import { setTimeout as wait } from 'node:timers/promises';
import { refuse, type Refusal } from './core/answers.ts';
import { folderKey } from './files/folderKey.ts';
import { createJobs, type Jobs } from './jobs/jobs.ts';
import type { Film } from './project/films.ts';
import type { Studio } from './studio.ts';
import type { Session, SignedInUser } from './accounts/types.ts';

/** Who is signed in, and the film in the window. */
export type SessionState = { current: Session | null; film: Film | null };

export const NO_PROJECT = 'No project open';
export const ADMIN_REQUIRED = 'Admin login required';
const PROJECT_CHANGED = 'Project changed while this operation was running. The result was not applied.';

export const newSessionState = (): SessionState => ({ current: null, film: null });

/** Every sign-in begins a new record, so that jobs of an earlier one know they are alone. */
export function beginSession(state: SessionState, user: SignedInUser): Session {
  state.current = { ...user };
  return state.current;
}

export function openProjectIn(state: SessionState, film: Film, projectLinkId: number): void {
  if (!state.current) throw new Error('Not authenticated');
  Object.assign(state.current, { projectFolder: film.folder, projectLinkId });
  state.film = film;
}

export const isAdmin = (state: SessionState): boolean => state.current?.role === 'admin';

export const filmFolder = (state: SessionState): string | null => state.current?.projectFolder ?? null;

/** The film in the window, for whoever works on it; a refusal without one. */
export const openFilm = ({ current, film }: SessionState): { ok: true; film: Film } | Refusal =>
  current?.projectFolder && film ? { ok: true, film } : refuse(NO_PROJECT);

export const isSameFolder = (one?: string | null, other?: string | null): boolean =>
  one && other ? folderKey(one) === folderKey(other) : !one === !other;

/** The long work that pages ask for: on the film in the window, or on none. */
export function windowJobs(state: SessionState): Jobs {
  const withoutFilm = createJobs();
  const both = (): Jobs[] => (state.film ? [state.film.jobs, withoutFilm] : [withoutFilm]);
  const now = (): Jobs => both()[0]!;
  return {
    run: (...work) => now().run(...work),
    runBeside: (...work) => now().runBeside(...work),
    isRunning: (name) => both().some((jobs) => jobs.isRunning(name)),
    runningSince: (name) => both().map((jobs) => jobs.runningSince(name)).find(Boolean),
    isBusy: () => both().some((jobs) => jobs.isBusy()),
    stop: (name) => both().some((jobs) => jobs.stop(name)),
    abort: (name) => both().some((jobs) => jobs.abort(name)),
    leave: async () => void (await Promise.all(both().map((jobs) => jobs.leave()))),
    list: () => both().flatMap((jobs) => jobs.list()),
    stopListed: (id) => both().some((jobs) => jobs.stopListed(id)),
  };
}

/** A drive or a service that no longer answers keeps nobody at the film. */
const LEAVE_WITHIN_MS = 10_000;

/** Ends whatever the window works on in its film, waits for what still writes, and only then lets go of the film. */
export async function leaveProject({ films, jobs, session, onLeaveProject }: Pick<Studio, 'films' | 'jobs' | 'session' | 'onLeaveProject'>): Promise<void> {
  const { film } = session;
  const ended = jobs.leave();
  session.film = null;
  const left = ended.then(async () => {
    if (!film) return;
    const isOpenAgain = session.film && isSameFolder(session.film.folder, film.folder);
    if (!isOpenAgain) await Promise.allSettled([...onLeaveProject].map(async (leave) => leave(film.folder)));
    await films.letGo(film);
  });
  await Promise.race([left, wait(LEAVE_WITHIN_MS, undefined, { ref: false })]);
}

/**
 * What a long job takes along: asked before the result is written, it answers the refusal to
 * give when another film, or another person, is at the desk by then.
 */
export function sessionMark(state: SessionState): () => Refusal | null {
  const { current } = state;
  const folder = filmFolder(state);
  return () => (state.current === current && isSameFolder(filmFolder(state), folder) ? null : refuse(PROJECT_CHANGED));
}
