import { closeModal } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { removeShots } from '../arranging.ts';
import { edit } from '../edit.ts';
import { findShot } from '../lookups.ts';
import { openProject } from '../state.ts';

/** Asks first; answers whether the shot is gone. */
export function deleteShot(shotId: string): boolean {
  const shot = findShot(shotId);
  if (!shot || !confirm(`Delete "${shot.code}"?`)) return false;
  const { reanchored } = edit(`Delete shot "${shot.code}"`, () => removeShots(openProject().acts, new Set([shotId])));
  toast(`SHOT DELETED${reanchored ? ` · ${reanchored} insert(s) re-anchored` : ''}`);
  return true;
}

function deleteShotAndClose(shotId: string): void {
  if (deleteShot(shotId)) closeModal();
}

publish({ deleteShot, deleteShotAndClose });
