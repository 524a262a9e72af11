import { setTimeout as wait } from 'node:timers/promises';
import { refuse, type Refusal } from './core/answers.ts';
import type { Studio } from './studio.ts';
import type { Session, SignedInUser } from './accounts/types.ts';

/** Who is signed in, and how often a film was opened since the start. */
export type SessionState = { current: Session | null; epoch: number };

export const NO_PROJECT = 'No project open';
export const ADMIN_REQUIRED = 'Admin login required';
const PROJECT_CHANGED = 'Project changed while this operation was running. The result was not applied.';

export const newSessionState = (): SessionState => ({ current: null, epoch: 0 });

/** Every sign-in begins a new record, so that jobs of an earlier one know they are alone. */
export function beginSession(state: SessionState, user: SignedInUser): Session {
  state.current = { ...user };
  return state.current;
}

export function openProjectIn(state: SessionState, projectFolder: string, projectLinkId: number): void {
  if (!state.current) throw new Error('Not authenticated');
  Object.assign(state.current, { projectFolder, projectLinkId });
  state.epoch += 1;
}

export const isAdmin = (state: SessionState): boolean => state.current?.role === 'admin';

export const filmFolder = (state: SessionState): string | null => state.current?.projectFolder ?? null;

/** A drive or a service that no longer answers keeps nobody at the film. */
const LEAVE_WITHIN_MS = 10_000;

/**
 * Ends whatever works on the open film, waits for what still writes, and only then lets go of its folder. Called
 * while the session still names that film.
 */
export async function leaveProject({ jobs, session, onLeaveProject }: Pick<Studio, 'jobs' | 'session' | 'onLeaveProject'>): Promise<void> {
  const folder = filmFolder(session);
  const { epoch } = session;
  const left = jobs.leave().then(async () => {
    const isOpenAgain = session.epoch !== epoch && filmFolder(session) === folder;
    if (folder && !isOpenAgain) await Promise.allSettled([...onLeaveProject].map(async (leave) => leave(folder)));
  });
  await Promise.race([left, wait(LEAVE_WITHIN_MS, undefined, { ref: false })]);
}

/**
 * What a long job takes along: asked before the result is written, it answers the refusal to
 * give when another film, or another person, is at the desk by then.
 */
export function sessionMark(state: SessionState): () => Refusal | null {
  const { current, epoch } = state;
  const folder = current?.projectFolder;
  return () =>
    state.current === current && state.epoch === epoch && state.current?.projectFolder === folder
      ? null
      : refuse(PROJECT_CHANGED);
}
