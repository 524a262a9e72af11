/*
 * Turns key presses anywhere on the page into published operations, chosen by the uppermost
 * surface and by whether the user is typing.
 */
import { boardShots } from '../../../project/boardOrder.ts';
import { isTyping } from '../common/elements.ts';
import { callOperation, publish } from '../common/operations.ts';
import { save } from './persistence/index.ts';
import { updateSelectionUI } from './selection/index.ts';
import { shortcutFor } from './shortcutTable.ts';
import { board } from './state.ts';
import { uppermost } from './surfaces.ts';

function selectAllShots(): void {
  for (const { id } of board.project ? boardShots(board.project) : []) board.selection.add(id);
  updateSelectionUI();
}

document.addEventListener('keydown', (event) => {
  const call = shortcutFor(event, uppermost(), isTyping());
  // Keys without a shortcut keep what the browser does with them; the default is prevented only
  // when an operation runs instead.
  if (!call) return;
  event.preventDefault();
  callOperation(...call);
});

publish({ selectAllShots, saveNow: () => save(true) });
