/*
 * Copies the whole project into a folder the user chooses, and tells what came along.
 * `openCollectModal` shows the options, and `startProjectCollect` reads them, saves the board, has
 * the copy made and reports on it. The report can come in three steps: a summary, a warning, and a
 * dialog with the files that were not found. The two functions share nothing but the ids of the
 * tick boxes.
 */
import { answering, CANCELLED } from '../../../../core/answers.ts';
import { html } from '../../../../core/escape.ts';
import type { MissingAsset } from '../../../../project/types.ts';
import { api } from '../../common/api.ts';
import { closeDialog, openDialog } from '../../common/dialog.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { progressToast, toast } from '../../common/toast.ts';
import { collectSummary } from './collectSummary.ts';
import { saveAll } from '../persistence/index.ts';

const SUMMARY_MS = 9000;
/**
 * The delays count from the same moment as the summary, not from one another: the warning comes
 * after 700 ms and the list of missing files 200 ms after that.
 */
const WARNING_AFTER_MS = 700;
const MISSING_AFTER_MS = 900;

/**
 * The ids `collect-lean` and `collect-backups` are looked up again by `startProjectCollect`, so
 * they must be changed in both places. Unless the user changes the ticks, the copy is lean and has
 * no backup history.
 */
function openCollectModal(): void {
  openDialog({
    title: 'Collect project to folder',
    body: html`
      <div class="explained">
        <p>
          Copies the storyboard with its images, videos, audio, voice-over, 3D renders and mood board into a new folder you
          choose. Images that lie outside the project folder come along, so the copy is complete in itself: ready to move to
          another computer or to keep as a backup.
        </p>
        <p>
          A folder “Storyboard Videos” is added, with every shot’s clip in storyboard order, named after its shot code
          (<code>001_73_01.mp4</code>).
        </p>
        <p>The current project is not changed.</p>
      </div>
      <label class="tick">
        <input type="checkbox" id="collect-lean" checked />
        <span>
          Only the images shown in the storyboard
          <small>
            Skips old versions and earlier generations that are no longer on any card, so the copy stays small. Clear it for a
            full copy that keeps the version history and the way back to an older image.
          </small>
        </span>
      </label>
      <label class="tick">
        <input type="checkbox" id="collect-backups" />
        <span>Include backup history (.zemro-backups)</span>
      </label>
    `,
    footer: html`
      <button class="button" data-click="closeDialog">Cancel</button>
      <button class="button accent" data-click="startProjectCollect">CHOOSE FOLDER &amp; COPY…</button>
    `,
  });
}

/**
 * An entry without a reason reads “not found”.
 */
function showMissing(missing: readonly MissingAsset[]): void {
  openDialog({
    title: `⚠ ${missing.length} file(s) could not be collected`,
    body: html`
      <div class="explained">
        The storyboard names these files, but they were not found on disk, so they were not copied. Everything else was
        collected. Fix the source file (or re-generate the shot) and collect again.
      </div>
      <ul class="rows">
        ${missing.map(
          ({ shot, field, path, reason }) => html`
            <li>
              <p><strong class="error-text">${shot}</strong> ${field} — ${reason || 'not found'}</p>
              <code>${path}</code>
            </li>
          `,
        )}
      </ul>
    `,
    footer: html`<button class="button" data-click="closeDialog">Close</button>`,
  });
}

async function startProjectCollect(): Promise<void> {
  // Has to happen before `closeDialog`, because the tick boxes belong to the dialog. The order of
  // the ids matches the order of the two names.
  const [includeBackups, leanImages] = ['collect-backups', 'collect-lean'].map((id) => byId<HTMLInputElement>(id).checked);
  closeDialog();
  const notice = progressToast();
  notice.tell('Collecting project…');
  // The copy is made of what is on disk.
  const saved = await saveAll();
  // A failed save takes the place of the result, so no copy is made from outdated files and both
  // kinds of failure are reported in one place below.
  const collected = saved.ok ? await answering(() => api.collectProject({ includeBackups, leanImages })) : saved;
  // Ended before the outcome is looked at, so the progress notice goes away after success, failure
  // and cancelling alike.
  notice.end();
  if (!collected.ok) {
    // Cancelling is the user's own choice and gets a short notice instead of an error.
    if (collected.error === CANCELLED) toast('Collection cancelled', 2500);
    else toast(`COLLECT ERROR: ${collected.error}`);
    return;
  }
  const { warning, missing } = collected.stats;
  toast(collectSummary(collected.stats), SUMMARY_MS);
  // `setTimeout` passes the further arguments on to `toast`, so the warning stays for as long as
  // the summary does.
  if (warning) setTimeout(toast, WARNING_AFTER_MS, `⚠ ${warning}`, SUMMARY_MS);
  if (missing.length) setTimeout(showMissing, MISSING_AFTER_MS, missing);
}

publish({ openCollectModal, startProjectCollect });
