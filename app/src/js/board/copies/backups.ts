/*
 * Lists the project's backups in a dialog and restores the one whose button is pressed. Each row
 * hands its file name to `restoreBackup`, which asks first, restores, and then redraws the board
 * from the restored state.
 */
import { html } from '../../../../core/escape.ts';
import { api } from '../../common/api.ts';
import { openDialog, topDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { render } from '../drawing/index.ts';
import { restoreFromBackup } from '../persistence/index.ts';
import { bumpCacheVer } from '../thumbnails.ts';

const CLOSE = html`<button class="button" data-click="closeDialog">Close</button>`;

async function openBackupsModal(): Promise<void> {
  const backups = await api.listBackups();
  if (backups.length === 0) {
    openDialog({ title: 'No Backups', body: html`<div class="explained centred">No backups yet.</div>`, footer: CLOSE });
    return;
  }
  // Sizes are rounded to whole KB, so 1536 bytes read as 2 KB and anything under 512 bytes as 0
  // KB.
  openDialog({
    title: 'Backups',
    body: html`
      <div class="explained"><p>Stored in <code>.zemro-backups/</code> in your project folder.</p></div>
      <ul class="rows">
        ${backups.map(
          ({ filename, timestamp, size }) => html`
            <li>
              <p><strong>${new Date(timestamp).toLocaleString()}</strong></p>
              <code>${filename} · ${Math.round(size / 1024)} KB</code>
              <button class="button" data-click="restoreBackup" data-a0="s:${filename}">RESTORE</button>
            </li>
          `,
        )}
      </ul>
    `,
    footer: CLOSE,
  });
}

async function restoreBackup(filename: string): Promise<void> {
  // Taken before the question is asked, so that the list itself is closed later, whatever dialog
  // is on top by then.
  const list = topDialog();
  const isSure = await ask({
    title: 'Restore this backup?',
    message: 'Current state will be saved as "before-restore" backup first.',
    yes: 'RESTORE',
  });
  if (!isSure) return;
  const restored = await restoreFromBackup(filename);
  // After a failure the list stays open and the board is not redrawn, so another backup can be
  // tried.
  if (!restored.ok) return toast(`RESTORE FAILED: ${restored.error}`);
  list?.close();
  // Comes before `render`, so that the redraw already happens under the raised cache version.
  bumpCacheVer();
  render();
  toast('✓ BACKUP RESTORED');
}

publish({ openBackupsModal, restoreBackup });
