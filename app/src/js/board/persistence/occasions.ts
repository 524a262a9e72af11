import type { Flushed } from '../../../../bridge/wire.ts';
import { api } from '../../common/api.ts';
import { paidWorkUnderWay } from '../../common/paidWork.ts';
import { holdsUnsaved } from '../../common/surfaces.ts';
import { toast } from '../../common/toast.ts';
import { beforeClosing } from '../../common/window.ts';
import { board } from '../state.ts';
import { areOthersAtWork, reloadSoon, sendPending, writeNow } from './saving.ts';

/** What happens around the page and makes the board read or write its film. */

const LONG_NOTICE_MS = 9000;

/** Outside agents ask many things in a row, and most of it changes nothing. */
function onOutsideRequest(): void {
  if (board.project) void reloadSoon();
}

/** A running generation is worth a question before the window closes, but nothing typed depends on the reply. */
async function onClosing(): Promise<Flushed> {
  if (!board.project) return true;
  const saved = await writeNow();
  const isUnsaved = holdsUnsaved();
  if (isUnsaved) toast('⚠ The open dialog is not saved yet.', LONG_NOTICE_MS);
  return saved.ok && (areOthersAtWork() || paidWorkUnderWay() !== undefined || isUnsaved) ? 'unfinished' : saved.ok;
}

export function watchOccasions(): void {
  api.onProjectExternalChange(onOutsideRequest);
  beforeClosing(onClosing);
  window.addEventListener('pagehide', sendPending);
  api.onLockWarning(() =>
    toast(
      '⚠ Could not refresh the project lock — another instance might take over. ' +
        'Save to a reliable drive or close other windows.',
      LONG_NOTICE_MS,
    ),
  );
}
