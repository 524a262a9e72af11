/*
 * Holds the latest report of each kind of batch and draws it as a dialog. keepReport has to come
 * before openReport, which otherwise only says that there are no results. Names, descriptions and
 * thumbnails are looked up in the open project at the moment of drawing, so a report opened again
 * later follows what has happened to the shots since. The dialog's button leads back here through
 * the published selectFailedShots, which reads the same stored report.
 */
import { count, someOf } from '../../../../core/count.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { knownAs } from '../../../../project/shotNames.ts';
import { openDialog, topDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import type { Making } from '../drawing/index.ts';
import { toThumbSrc } from '../media.ts';
import { select } from '../selection/index.ts';
import { openProject, type BoardShot } from '../state.ts';
import { failuresByReason, friendlyGenError } from '../../common/failures.ts';
import type { Report } from './results.ts';

/** What became of the last batch, for as long as the board is open. */
const reports: Partial<Record<Making, Report>> = {};

/**
 * `shows` names the operation that a click on a thumbnail runs, with the shot's id as its
 * argument.
 */
const KINDS = {
  still: { title: 'IMAGE BATCH', shows: 'openLightbox' },
  clip: { title: 'VIDEO BATCH', shows: 'playShotVideo' },
} as const satisfies Record<Making, object>;

/**
 * Built anew at each call. A shot deleted since the batch is missing from the map, so whoever
 * looks one up has to cope with undefined.
 */
const shotsNow = (): Map<string, BoardShot> => new Map(boardShots(openProject()).map((shot) => [shot.id, shot]));

function reportBody(making: Making, { success, failed, leftOut, skipped, endedBy }: Report): Markup {
  const shots = shotsNow();
  const nameOf = ({ shotId, code }: { shotId: string; code?: string }): string => {
    const shot = shots.get(shotId);
    // The code stored with the result wins, so a deleted shot can still be named. Skipped shots
    // come as bare ids and take their name from the project, or show the id itself when they are
    // gone from there.
    return code || (shot ? knownAs(shot) : shotId);
  };
  const names = (list: { shotId: string; code?: string }[]): string => list.map(nameOf).join(', ');
  const words = ({ shotId }: { shotId: string }): string => shots.get(shotId)?.desc ?? '';
  const reasons = failuresByReason(failed, (failure) => friendlyGenError(failure.error, words(failure)));
  // Counts the made shots for each kind of loss, and a count of zero becomes an empty list that
  // flatMap drops. Two shots that let go of a clip and one that let go of both give 3 for the clip
  // and 1 for the last frame.
  const letGo = (['clip', 'last frame'] as const).flatMap((what) => {
    const shots = success.filter((made) => made.letGo?.includes(what)).length;
    return shots ? count(shots, what) : [];
  });
  const unmatched = success.filter(({ isUnmatched }) => isUnmatched);
  const notBegun = `${count(skipped.length, 'shot')} (${someOf(skipped.map((shotId) => nameOf({ shotId })))})`;
  // Shots no longer in the project drop out here, while the summary still counts them: 5 succeeded
  // can stand above 4 thumbnails.
  const made = success.flatMap(({ shotId }) => shots.get(shotId) ?? []);
  return html`
    <p>${success.length} succeeded · ${failed.length} failed · ${skipped.length + leftOut.length} skipped</p>
    ${reasons.length > 0 && html`<dl class="batch-failures">${reasons.map(({ error, shots }) => html`
      <dt>${names(shots)}</dt><dd>${error}</dd>`)}</dl>`}
    ${letGo.length > 0 && html`<p class="hint">${letGo.join(' and ')} belonged to old pictures, and can be had again among the versions.</p>`}
    ${unmatched.length > 0 && html`<p class="hint">The colour match of ${names(unmatched)} was measured on the old picture, and is gone with it.</p>`}
    ${leftOut.length > 0 && html`<p class="hint">Nothing was ordered for ${names(leftOut)}: deleted, or given another picture in the meantime.</p>`}
    ${skipped.length > 0 && html`<p class="hint">Not processed: ${notBegun}${endedBy && ` — ${friendlyGenError(endedBy)}`}</p>`}
    ${made.length > 0 && html`<div class="thumbs">${made.map((shot) => html`
      <button class="thumb" data-click="${KINDS[making].shows}" data-a0="s:${shot.id}">
        <img alt="" loading="lazy" src="${toThumbSrc(shot)}"><span>${shot.code}</span></button>`)}</div>`}
    <p class="hint">${making === 'still' && 'You can reopen this report from the AI menu. '}Selecting shots does not start generation.</p>`;
}

export function openReport(making: Making): void {
  const report = reports[making];
  if (!report) return toast('No image batch results yet.');
  // The words for the button: "failed", "skipped", or both joined by "and". When both lists are
  // empty, nothing is left and the button is not drawn.
  const left = [report.failed.length > 0 && 'failed', report.skipped.length > 0 && 'skipped'].filter(Boolean);
  openDialog({
    title: `${KINDS[making].title} ${report.cancelled ? 'CANCELLED' : 'RESULTS'}`,
    body: reportBody(making, report),
    footer: html`
      ${left.length > 0 && html`<button class="button" data-click="selectFailedShots" data-a0="s:${making}">Select ${left.join(' and ')} shots</button>`}
      <button class="button accent" data-click="closeDialog">Close</button>`,
    size: 'wide',
  });
}

/**
 * Replaces the earlier report of the same kind and leaves the other kind alone.
 */
export function keepReport(making: Making, report: Report): void {
  reports[making] = report;
}

/** Also those whose turn never came: whoever has topped up their credit goes on with all that are left. */
function selectFailedShots(making: Making): void {
  // The button that leads here is drawn only from a stored report, and none is ever taken out
  // again, so there is one to read.
  const { failed, skipped } = reports[making]!;
  const shots = shotsNow();
  // The set keeps an id once even if it is in both lists, and the filter leaves out shots deleted
  // since the report was made.
  select(new Set([...failed.map(({ shotId }) => shotId), ...skipped].filter((id) => shots.has(id))));
  topDialog()?.close();
}

publish({ showImageBatchResults: () => openReport('still'), selectFailedShots });
