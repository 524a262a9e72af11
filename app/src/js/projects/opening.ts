import { api } from '../common/api.ts';
import { mayLeaveFilm } from '../common/leavingFilm.ts';
import { publish } from '../common/operations.ts';
import { oneAtATime } from '../common/oneAtATime.ts';
import { ask } from '../common/questions.ts';
import { notice } from './notice.ts';
import { resumeId } from './shelf.ts';

const isHeldElsewhere = ({ stale, error }: { stale?: true; error: string }): boolean =>
  stale === true || error.includes('already open in another window');

/** The main process shows the film once it is open. */
const openProject = oneAtATime(async (id: number): Promise<void> => {
  if (!(await mayLeaveFilm(id))) return;
  let answer = await api.openProject(id);
  if (!answer.ok && isHeldElsewhere(answer)) {
    const isSure = await ask({
      title: 'Open it anyway?',
      message:
        `${answer.error}\n\n` +
        'FORCE OPEN only if you\'re sure no other instance is editing — otherwise you may lose work. ' +
        'Else cancel, and close the other window first.',
      yes: 'FORCE OPEN',
      danger: true,
    });
    if (!isSure) return;
    answer = await api.openProjectForce(id);
  }
  if (!answer.ok) notice(`ERROR: ${answer.error}`);
});

publish({
  openProject,
  resumeLast() {
    const id = resumeId();
    return id === undefined ? undefined : openProject(id);
  },
});
