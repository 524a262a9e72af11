import './common/window.ts';
import './board/backups.ts';
import './board/collecting.ts';
import { showReason, watchErrors } from './board/errorBox.ts';
import { watchOccasions } from './board/persistence/occasions.ts';
import './board/refreshing.ts';
import { init } from './board/start.ts';

watchErrors();
watchOccasions();
init().catch((error: unknown) => showReason(error, 'init()'));
