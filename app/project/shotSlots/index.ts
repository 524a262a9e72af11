/**
 * How everything outside the board makes, deletes and reorders shots, and chooses them for a cut.
 * Each operation changes the project it is given and nothing else. Whoever applies one does
 * so within `keepingInserts`, then saves.
 */
export { ID_OK } from '../../core/ids.ts';
export { applyAddShots, makeShot, type Added, type AddRequest } from './addShots.ts';
export {
  applyDeleteShots,
  applyPruneEmptyActs,
  applyReorderShots,
  type Deleted,
  type DeleteRequest,
  type Moved,
  type Pruned,
  type Reordered,
  type ReorderRequest,
} from './changeShots.ts';
export { findAct, findLayer, findShot } from './find.ts';
export { pickCutEntries, SELECTION_WORDS, type CutPick, type CutRequest } from './pickCutEntries.ts';
export { keepingInserts } from './taking.ts';
export type { SlotAnswer, SlotRefusal } from './texts.ts';
