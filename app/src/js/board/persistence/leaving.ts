import { refuse, type Refusal } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { paidWorkUnderWay, type Loss } from '../../common/paidWork.ts';
import { ask } from '../../common/questions.ts';
import { holdsUnsaved } from '../../common/surfaces.ts';
import { toast } from '../../common/toast.ts';
import { markWayBack } from '../../common/wayBack.ts';
import { keepUnsaved } from './disk.ts';
import { areOthersAtWork, flushPendingSave } from './saving.ts';

const LONG_NOTICE_MS = 12_000;
const PATIENCE_MS = 5000;
const SILENT = refuse('The drive of this film does not answer.');

/**
 * Another copy may have taken the film over, or its drive may be gone for long: then what is not saved can wait for
 * the film to be opened again.
 */
async function mayLeaveUnsaved(reason: string): Promise<boolean> {
  if (!areOthersAtWork() && keepUnsaved()) {
    return ask({
      title: 'Leave without saving?',
      message: `${reason}\n\nYour changes are kept on this computer. They come back when you open this film again.`,
      yes: 'LEAVE',
      no: 'Stay',
    });
  }
  toast(reason || 'Could not save. Your edits are still here.', LONG_NOTICE_MS);
  return false;
}

const isPaidWorkGivenUp = (loss: Loss): Promise<boolean> => ask({ ...loss, yes: 'LEAVE', no: 'Stay' });

const isWorkGivenUp = (): Promise<boolean> =>
  ask({
    title: 'Leave the board without saving?',
    message: 'The open dialog is not saved yet, and would be lost.',
    yes: 'LEAVE',
    no: 'Stay',
    danger: true,
  });

/** The only way off the board: it stays until everything is on disk, or kept aside with the user's consent. */
export const leaveBoard = oneAtATime(async (page: string): Promise<void> => {
  const paid = paidWorkUnderWay();
  if (paid && !(await isPaidWorkGivenUp(paid))) return;
  if (holdsUnsaved() && !(await isWorkGivenUp())) return;
  const silence = new Promise<Refusal>((resolve) => setTimeout(resolve, PATIENCE_MS, SILENT));
  const saved = await Promise.race([flushPendingSave(), silence]);
  if (!saved.ok && !(await mayLeaveUnsaved(saved.error))) return;
  await api.navigate(page);
});

export const goProjects = (): Promise<void> => leaveBoard('projects');
export const toCreate = (): Promise<void> => leaveBoard('create');

export function toSettings(): Promise<void> {
  markWayBack('storyboard');
  return leaveBoard('settings');
}

publish({ goProjects, toCreate, toSettings });
