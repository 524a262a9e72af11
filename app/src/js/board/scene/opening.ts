import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { openSurface } from '../../common/surfaces.ts';
import { KEYS } from '../keys/shortcutTable.ts';
import { sheet } from './sheet.ts';
import { closeStage, isEdited } from './stage.ts';

let leave: (() => void) | undefined;

/** Answers false when the editor is open already. */
export function openSheet(): boolean {
  if (leave) return false;
  sheet.hidden = false;
  leave = openSurface({ element: sheet, onEscape: () => void closeSceneEditor(), keys: KEYS.scene, isUnsaved: isEdited });
  return true;
}

export async function closeSceneEditor(): Promise<void> {
  const isSure = !isEdited() || (await ask({ title: 'Close scene without saving?', yes: 'CLOSE', no: 'Stay', danger: true }));
  if (!isSure || !leave) return;
  closeStage();
  sheet.hidden = true;
  sheet.querySelector('canvas')?.remove();
  leave();
  leave = undefined;
}

publish({ closeSceneEditor });
