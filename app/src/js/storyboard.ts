import './common/window.ts';
import './board/backups.ts';
import './board/collecting.ts';
import './board/comingScreens.ts';
import { showReason, watchErrors } from './board/errorBox.ts';
import { watchOccasions } from './board/persistence/occasions.ts';
import './board/refreshing.ts';
import './board/selection/index.ts';
import './board/shotMenu.ts';
import './board/sorting.ts';
import { init } from './board/start.ts';
import './board/structure.ts';

watchErrors();
watchOccasions();
init().catch((error: unknown) => showReason(error, 'init()'));
