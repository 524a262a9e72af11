import { filmFolder, isSameFolder } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { refuse } from '../core/answers.ts';
import type { Studio } from '../studio.ts';
import type { Watch } from './films.ts';
import { isAwaited } from './outsideSaves.ts';

/** What pages know of the long work on the open film. */

export const underWayHandlers = ({ jobs }: Pick<Studio, 'jobs'>): Handlers<'jobsNow' | 'stopJob'> => ({
  jobsNow: () => jobs.list(),
  stopJob: (id) => (jobs.stopListed(id) ? { ok: true } : refuse('This has come to its end already, or can’t be stopped.')),
});

/** Tells the page in the window. Where one waits for the answer of the work, it tells the end itself. */
export const tellingPages = (studio: () => Pick<Studio, 'session' | 'send'>): Watch => (folder, now, ended) => {
  const { session, send } = studio();
  if (isSameFolder(filmFolder(session), folder)) send('jobs:changed', { now, ...(ended && !isAwaited() && { ended }) });
};
