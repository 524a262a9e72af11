/** The board's own modules, for tests that work on it faster than by its controls. */
export { linesOf, looksOf } from '../../app/src/js/common/film/asked.ts';
export { doRedo, doUndo, pushHistory } from '../../app/src/js/board/history.ts';
export { edit } from '../../app/src/js/board/edit.ts';
export { editCard } from '../../app/src/js/board/editCard.ts';
export { bringHome } from '../../app/src/js/board/homeless.ts';
export { importMedia } from '../../app/src/js/board/importing/importer.ts';
export { findShot } from '../../app/src/js/board/lookups.ts';
export * from '../../app/src/js/board/drawing/index.ts';
export * from '../../app/src/js/board/persistence/index.ts';
export { duringBatch, showResults, writeThroughMain } from '../../app/src/js/board/persistence/throughMain.ts';
export { openShotTemplatesModal } from '../../app/src/js/board/structure/shotTemplates.ts';
export { board, openProject } from '../../app/src/js/board/state.ts';
export { change, editNow } from '../../app/src/js/board/timeline/desk.ts';
export { bumpCacheVer } from '../../app/src/js/board/thumbnails.ts';
export { findOperation } from '../../app/src/js/common/operations.ts';
export { api } from '../../app/src/js/common/api.ts';
