/*
 * Builds the bar for the marked shots once, on load, and puts it at the end of the page. Its
 * buttons carry only the names of published operations, so the modules that do the work are not
 * imported here. From then on showCount alone changes it, writing the number and showing the bar
 * while that is above zero.
 */
import { html } from '../../../../core/escape.ts';
import { byId } from '../../common/elements.ts';
import type { IconName } from '../../common/iconDrawings.ts';
import { leadTabsTo, returnFromBar } from './wayToBar.ts';

type Action = [calls: string, icon: IconName, words: string, tip?: string];

const ACTIONS: readonly Action[] = [
  ['generateSelectedShots', 'refresh', 'GENERATE', 'Generate AI images for all selected shots'],
  ['generateVideoForSelected', 'film', 'VIDEO', 'Generate AI video for all selected shots (Seedance 2.0)'],
  ['bulkCharMenu', 'users', 'CHARACTER…'],
  ['bulkMoveMenu', 'layers', 'MOVE TO…'],
  ['bulkCopyMenu', 'copy', 'COPY TO…'],
  ['bulkStatusMenu', 'check', 'STATUS…'],
  ['bulkExportImages', 'download', 'IMAGES', 'Save the images of all selected shots into one folder'],
  ['bulkExportVideos', 'download', 'VIDEOS', 'Save the videos of all selected shots into one folder'],
  ['bulkDelete', 'x', 'DELETE'],
  ['clearSelection', 'x', 'CLEAR'],
];

const bar = document.createElement('div');
bar.id = 'selection-bar';
bar.className = 'selection-bar';
bar.innerHTML = html`<div><span><b id="sel-count"></b> SHOTS</span>${ACTIONS.map(([calls, icon, words, tip]) => html`
  <button class="quiet-button glyph i-${icon} ${calls === 'bulkDelete' && 'danger'}" data-click="${calls}" data-a0="@t"
    ${tip && html`data-tip="${tip}"`}>${words}</button>`)}</div>`.toString();
document.body.append(bar);
leadTabsTo(bar);

export function showCount(count: number): void {
  byId('sel-count').textContent = String(count);
  // Asked before the class changes, since a hidden bar can lose the focus. With the last mark
  // gone, the keys go back to a card.
  const hadKeys = bar.querySelector(':focus-visible');
  bar.classList.toggle('visible', count > 0);
  if (hadKeys && count === 0) returnFromBar();
}
