/*
 * Orders further camera angles of a shot through a dialog and tells how the work goes. Opening
 * checks the shot's picture and the keys needed, then builds the fields; `generateAngles` reads
 * them and has the main process do the work, while progress arrives through a separate callback.
 * `isRunning` and `status` belong to the module and not to a dialog, so they outlast one that is
 * closed. `show` is the one place that turns them into the status line and the button's label and
 * state.
 */
import { html, type Markup } from '../../../../../core/escape.ts';
import { filmsModel } from '../../../../../generation/shotGen/orders.ts';
import type { CoverageProgress } from '../../../../../generation/types.ts';
import { refModels } from '../../../../../providers/modelChoice.ts';
import { api } from '../../../common/api.ts';
import { openDialog, topDialog } from '../../../common/dialog.ts';
import { showIn } from '../../../common/elements.ts';
import { ic } from '../../../common/icons.ts';
import { loadOffer } from '../../../common/modelOffer.ts';
import { hasKeyFor } from '../../../common/neededKeys.ts';
import { oneAtATime } from '../../../common/oneAtATime.ts';
import { publish } from '../../../common/operations.ts';
import { option } from '../../../common/options.ts';
import { toast } from '../../../common/toast.ts';
import { underWay, workChanged } from '../../../common/underWay.ts';
import { theAnglesOf } from '../../../common/film/asked.ts';
import { findShot } from '../../lookups.ts';
import { toSrc } from '../../media.ts';
import { writeThroughMain } from '../../persistence/throughMain.ts';
import { openProject } from '../../state.ts';
import { modelOptions } from '../pickers.ts';

/** Further camera angles of the moment that a shot shows. */

const READING_MS = 6000;

/**
 * Set before the order goes out and cleared before its result is shown, because `show` derives the
 * button from it.
 */
let isRunning = false;
/**
 * The words last shown, kept so that a reopened dialog can repeat them while the work runs.
 */
let status: Markup | string = '';

/** What is told of angles that were ordered elsewhere, or before the board was left. */
function othersFor(shotId?: string): string {
  const job = underWay().find((one) => one.what === 'angles' && one.shotId === shotId);
  return job ? `Angles of this shot are being made already${job.current ? ` (${job.current}/${job.total})` : ''}…` : '';
}

/** The dialog may have been closed and opened again meanwhile, also for another shot. */
function show(words: Markup | string): void {
  status = words;
  const line = document.getElementById('cov-status');
  if (!line) return;
  const button = document.querySelector<HTMLButtonElement>('[data-click=generateAngles]')!;
  // The button carries its shot as "s:" and the id; the slice drops those two characters. Work
  // done elsewhere is looked up only while none runs from here.
  const others = isRunning ? '' : othersFor(button.dataset.a0?.slice(2));
  showIn(line, others || status);
  // The select's value is empty when no model can be offered, which keeps the button disabled.
  button.disabled = isRunning || others !== '' || !document.querySelector<HTMLSelectElement>('#cov-edit')!.value;
  showIn(button, isRunning ? 'Generating…' : html`${ic('sparkles')} Generate`);
}

const openCoverageAngles = oneAtATime(async (shotId: string): Promise<void> => {
  if (!findShot(shotId)?.src) return toast("Generate this shot's image first — coverage angles lock to it.");
  if (!(await hasKeyFor('angles')) || !(await hasKeyFor('stills'))) return;
  const offer = await loadOffer();
  const models = refModels(offer.models);
  // Looked up again, since the film may have been replaced or the shot removed during the waiting
  // above.
  const shot = findShot(shotId);
  if (!shot) return;
  const usual = filmsModel(openProject(), { models: offer.models, usual: offer.settings.defaultImageModel }, true);
  openDialog({
    title: `ADD COVERAGE ANGLES — ${shot.code}`,
    body: html`
      <div class="about-picture">
        <div>
          <img class="picture" src="${toSrc(shot)}" alt="">
          <p id="cov-status" role="status"></p>
        </div>
        <div>
          <p class="hint">Generates alternate camera angles of <b>this exact moment</b> (same scene, new angle), locked to the current
            image, and inserts them right after this shot. A long spoken line is split across the angles so the narration keeps
            flowing while the picture cuts.</p>
          ${models.length === 0 && html`
            <p class="notice warning">⚠ No reference/edit model available — add an edit-capable provider (e.g. Seedream Edit) in
              Settings so angles can lock to this shot.</p>`}
          <label class="field"><span>How many extra angles</span>
            <select class="input" id="cov-count">${['2', '3', '4'].map((count) => option(count, `${count} angles`, '2'))}</select></label>
          <label class="field"><span>Reference / edit model</span>
            <select class="input" id="cov-edit">${models.length
              ? modelOptions(models, usual!.key)
              : option('', '— no reference/edit model available —', '')}</select></label>
        </div>
      </div>`,
    footer: html`
      <button class="button" data-click="closeDialog">Cancel</button>
      <button class="button accent" data-click="generateAngles" data-a0="s:${shotId}"></button>`,
    size: 'wide',
  });
  // Fills in the button, which the markup leaves without a label. With nothing running, the words
  // of an earlier order are dropped: they may concern another shot.
  show(isRunning ? status : '');
});

async function generateAngles(shotId: string): Promise<void> {
  if (isRunning) return;
  // Held on to, so that success closes the dialog that gave the order and not whichever is on top
  // by then.
  const dialog = topDialog()!;
  const valueOf = (name: string): string => dialog.element.querySelector<HTMLSelectElement>(`#cov-${name}`)!.value;
  // Read before anything is waited for, so later changes to the fields do not alter the order.
  const wish = { shotId, count: Number(valueOf('count')), editModelKey: valueOf('edit') };
  isRunning = true;
  show('Starting…');
  const covered = await writeThroughMain('Add coverage angles', theAnglesOf(shotId), () => api.generateCoverageAngles(wish));
  isRunning = false;
  // The dialog stays open after a failure, with the reason in its status line, and the order can
  // be given again.
  if (!covered.ok) {
    show(`✕ ${covered.error}`);
    return toast(`COVERAGE FAILED: ${covered.error}`);
  }
  show('');
  dialog.close();
  const { added, splitVo, failure } = covered;
  const words = `${added} angle(s) added${splitVo ? ' — narration split across the cuts' : ''}`;
  // An order can succeed in part: `failure` then says why some angles are missing, though others
  // were added.
  toast(failure ? `⚠ ${words}. Others are missing. ${failure}` : `✓ ${words}`, READING_MS);
}

function told(progress: CoverageProgress): Markup | string {
  // Has to be tested first, as a failed angle carries its name too and would otherwise be told as
  // being generated.
  if ('error' in progress) return `⚠ ${progress.angle} failed — continuing…`;
  if ('angle' in progress) return html`Generating <b>${progress.angle}</b> (${progress.current}/${progress.total})…`;
  return progress.phase === 'thinking' ? 'Planning alternate angles…' : '✓ Inserting shots…';
}

api.onCoverageProgress((progress) => {
  // Outside agents make angles too.
  if (isRunning) show(told(progress));
});

// Repeats the same words when work anywhere changes, so that the note on angles ordered elsewhere
// and the button are worked out anew.
workChanged.follow(() => show(status));

publish({ openCoverageAngles, generateAngles });
