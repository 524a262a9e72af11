import { publish } from '../common/operations.ts';
import { toast } from '../common/toast.ts';
import { render } from './drawing/index.ts';
import { bumpCacheVer } from './thumbnails.ts';

/** Shows pictures and clips whose files another program has changed. */
export function refreshBoard(): void {
  bumpCacheVer();
  render();
  toast('↻ Refreshed — images & videos reloaded');
}

publish({ refreshBoard });
