import './common/window.ts';
import './board/header.ts';
import './board/animatic/index.ts';
import './board/backups.ts';
import './board/batches/index.ts';
import './board/cast/index.ts';
import './board/clipViewer/index.ts';
import './board/clips/index.ts';
import './board/clipSplit/index.ts';
import './board/collecting.ts';
import './board/comingScreens.ts';
import './board/composite/index.ts';
import { showReason, watchErrors } from './board/errorBox.ts';
import './board/exports/index.ts';
import './board/finalCut/index.ts';
import './board/grading/index.ts';
import './board/findReplace.ts';
import './board/hotkeys.ts';
import './board/importing/index.ts';
import './board/keyboard.ts';
import './board/lightbox/index.ts';
import './board/moodBoard/index.ts';
import './board/palette.ts';
import { watchOccasions } from './board/persistence/occasions.ts';
import './board/refreshing.ts';
import { loadSceneEditor } from './board/scene/index.ts';
import './board/scriptImport/index.ts';
import './board/selection/index.ts';
import './board/shortcuts.ts';
import './board/shotEditor/index.ts';
import './board/shotMedia.ts';
import './board/shotMenu.ts';
import './board/shotTemplates.ts';
import './board/sketch/index.ts';
import './board/sorting.ts';
import { init } from './board/start.ts';
import './board/stills/index.ts';
import './board/structure.ts';
import './board/timeline/index.ts';
import './board/writing/index.ts';
import './common/tooltip.ts';
import './common/updatePill.ts';

watchErrors();
watchOccasions();
init()
  .catch((error: unknown) => showReason(error, 'init()'))
  // The pictures of the film come first.
  .finally(() => requestIdleCallback(() => void loadSceneEditor()));
