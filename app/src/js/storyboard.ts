import './common/window.ts';
import { showReason, watchErrors } from './board/errorBox.ts';
import { watchOccasions } from './board/persistence/occasions.ts';
import { init } from './board/start.ts';

watchErrors();
watchOccasions();
init().catch((error: unknown) => showReason(error, 'init()'));
