import { topDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { removeShots } from '../structure/arranging.ts';
import { edit } from '../edit.ts';
import { findShot } from '../lookups.ts';
import { openProject } from '../state.ts';

/** Asks first; answers whether the shot is gone. */
export async function deleteShot(shotId: string): Promise<boolean> {
  const shot = findShot(shotId);
  if (!shot) return false;
  const name = shot.code ? `"${shot.code}"` : 'this shot';
  if (!(await ask({ title: `Delete ${name}?`, yes: 'Delete', danger: true })) || !findShot(shotId)) return false;
  const { reanchored } = edit(`Delete shot ${name}`, () => removeShots(openProject().acts, new Set([shotId])));
  toast(`SHOT DELETED${reanchored ? ` · ${reanchored} insert(s) re-anchored` : ''}`);
  return true;
}

async function deleteShotAndClose(shotId: string): Promise<void> {
  const editor = topDialog();
  if (await deleteShot(shotId)) editor?.close();
}

publish({ deleteShot, deleteShotAndClose });
