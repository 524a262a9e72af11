import { hadBy } from '../../../generation/shotGen/history.ts';
import { repairShot } from '../../../project/normalForm/shot.ts';
import { invalidateTotals, patchCard, render, updateFooter } from './drawing/index.ts';
import { pushHistory } from './history.ts';
import { save } from './persistence/index.ts';
import type { BoardShot } from './state.ts';
import { bumpCacheVer } from './thumbnails.ts';
import { tellGone } from './goneWithStill.ts';

/** A shot that has got a picture is not bought another one, unless the user says so with the picture. */
const withStatus = (shot: BoardShot, changes: Partial<BoardShot>): Partial<BoardShot> =>
  changes.src && changes.src !== shot.src && shot.status === 'missing' ? { status: 'wip', ...changes } : changes;

/** Changes one shot as one step that can be undone, and draws no more than that needs; `undefined` takes a key away. */
export function editCard(action: string, shot: BoardShot, changes: Partial<BoardShot>): void {
  pushHistory(action);
  const had = hadBy(shot);
  repairShot(Object.assign(shot, withStatus(shot, changes)));
  void save();
  if (shot.src !== had.src) tellGone(had, shot);
  if ('src' in changes || 'video' in changes) bumpCacheVer(shot.id);
  // Other cards take their numbers from the type of this one, and name it by its code.
  if ('type' in changes || 'code' in changes || !patchCard(shot.id)) return render();
  invalidateTotals();
  updateFooter();
}
