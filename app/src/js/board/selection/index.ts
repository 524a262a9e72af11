/** Which shots are marked, and what can be done to all of them at once. */
export { clearSelection, select, selectedShots, toggleSelectShot, updateSelectionUI } from './marking.ts';
export { bulkDelete } from './bulk.ts';
export { showDuplicateMenu } from './menus.ts';
import './marquee.ts';
import './copyOut.ts';
