/*
 * Opens and closes the editor's sheet. While it is open, leave holds the function that ends this
 * opening, and it also serves as its mark: a second opening is refused, and an outdated one can be
 * recognised.
 */
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { openSurface } from '../../common/surfaces.ts';
import { KEYS } from '../keys/shortcutTable.ts';
import { sheet } from './sheet.ts';
import { closeStage, isEdited } from './stage.ts';

let leave: (() => void) | undefined;

/** Answers what tells whether it is still open since then; nothing when the editor was open already. */
export function openSheet(): (() => boolean) | undefined {
  if (leave) return undefined;
  sheet.hidden = false;
  const mine = openSurface({ element: sheet, onEscape: () => void closeSceneEditor(), keys: KEYS.scene, isUnsaved: isEdited });
  leave = mine;
  return () => leave === mine;
}

export async function closeSceneEditor(): Promise<void> {
  const isSure = !isEdited() || (await ask({ title: 'Close scene without saving?', yes: 'CLOSE', no: 'Stay', danger: true }));
  // Another call may have closed the editor while the question was open.
  if (!isSure || !leave) return;
  closeStage();
  sheet.hidden = true;
  leave();
  leave = undefined;
}

publish({ closeSceneEditor });
