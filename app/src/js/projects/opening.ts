/*
 * Opens a film, either the one clicked or the one worked on last. Both ways go through
 * openProject, which first asks whether the present film may be left and then hands isSure to
 * openFilm for the case that needs a confirmation.
 */
import { mayLeaveFilm } from '../common/leavingFilm.ts';
import { openFilm } from '../common/openingFilm.ts';
import { publish } from '../common/operations.ts';
import { oneAtATime } from '../common/oneAtATime.ts';
import { ask } from '../common/questions.ts';
import { notice } from '../common/toast.ts';
import { resumeId } from './shelf.ts';

const isSure = (reason: string): Promise<boolean> =>
  ask({
    title: 'Open it anyway?',
    message:
      `${reason}\n\n` +
      'FORCE OPEN only if you\'re sure no other instance is editing — otherwise you may lose work. ' +
      'Else cancel, and close the other window first.',
    yes: 'FORCE OPEN',
    danger: true,
  });

/** The main process shows the film once it is open. */
const openProject = oneAtATime(async (id: number): Promise<void> => {
  if (!(await mayLeaveFilm(id))) return;
  const answer = await openFilm(id, isSure);
  // No answer at all is passed over in silence; a refusal is reported.
  if (answer && !answer.ok) notice(`ERROR: ${answer.error}`);
});

publish({
  openProject,
  resumeLast() {
    // With no film left to resume, nothing happens.
    const id = resumeId();
    return id === undefined ? undefined : openProject(id);
  },
});
