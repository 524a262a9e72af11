import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { markWayBack } from '../../common/wayBack.ts';
import { flushPendingSave } from './saving.ts';

const LONG_NOTICE_MS = 12_000;

/** The only way off the board: it stays until everything is on disk. */
export async function leaveBoard(page: string): Promise<void> {
  const saved = await flushPendingSave();
  const refusal = saved.ok ? await api.navigate(page) : saved;
  if (refusal) toast(refusal.error || 'Could not save. Your edits are still here.', LONG_NOTICE_MS);
}

export const goProjects = (): Promise<void> => leaveBoard('projects');
export const toCreate = (): Promise<void> => leaveBoard('create');

export function toSettings(): Promise<void> {
  markWayBack('storyboard');
  return leaveBoard('settings');
}

publish({ goProjects, toCreate, toSettings });
