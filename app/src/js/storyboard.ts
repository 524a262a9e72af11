/*
 * Starts the storyboard page. Most imports are there only for what their modules do when loaded,
 * and a part of the board left out here isn't loaded by this page itself. The code at the end then
 * sets up the watchers, starts the board and joins the film.
 */
import './common/window.ts';
import './common/fileDialog.ts';
import './common/paper.ts';
import './board/header.ts';
import './board/animatic/index.ts';
import { joinFilm } from './board/assistant.ts';
import './board/copies/backups.ts';
import './board/batches/index.ts';
import './board/cast/index.ts';
import './board/clipViewer/index.ts';
import './board/clips/index.ts';
import './board/clipSplit/index.ts';
import './board/copies/collecting.ts';
import './board/composite/index.ts';
import { showReason, watchErrors } from './board/errorBox.ts';
import './board/exports/index.ts';
import './board/finalCut/index.ts';
import './board/grading/index.ts';
import './board/finding/findReplace.ts';
import './board/keys/hotkeys.ts';
import './board/importing/index.ts';
import './board/keys/ofCards.ts';
import './board/lightbox/index.ts';
import './board/moodBoard/index.ts';
import './board/finding/palette.ts';
import { watchOccasions } from './board/persistence/occasions.ts';
import './board/refreshing.ts';
import { loadSceneEditor } from './board/scene/index.ts';
import './board/scriptImport/index.ts';
import './board/selection/index.ts';
import './board/keys/shortcuts.ts';
import './board/shotEditor/index.ts';
import './board/shotMedia.ts';
import './board/menus/shotMenu.ts';
import './board/structure/shotTemplates.ts';
import './board/sketch/index.ts';
import './board/structure/sorting.ts';
import { init } from './board/start.ts';
import './board/stills/index.ts';
import './board/structure/structure.ts';
import './board/timeline/index.ts';
import './board/underWay.ts';
import './board/writing/index.ts';
import './common/tooltip.ts';
import './common/updatePill.ts';

// Comes before init, so that the watching has begun when the board starts.
watchErrors();
watchOccasions();
// joinFilm waits for init and is skipped if that fails. An error from either is shown under the
// name init(). The scene editor is loaded in both cases, once the browser is idle.
init()
  .then(joinFilm)
  .catch((error: unknown) => showReason(error, 'init()'))
  // The pictures of the film come first.
  .finally(() => requestIdleCallback(() => void loadSceneEditor()));
