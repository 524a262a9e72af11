import { html } from '../../../../core/escape.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { openDialog, topDialog } from '../../common/dialog.ts';
import { asked, tellMissing, tellSaved } from '../../common/exporting.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { printStoryboard } from '../../common/printing/index.ts';
import { progressToast } from '../../common/toast.ts';
import { renumberAll } from '../drawing/index.ts';
import { toSrc } from '../media.ts';
import { openProject } from '../state.ts';

function exportToPDF(): void {
  openDialog({
    title: 'EXPORT AS PDF',
    body: html`
      <p>Storyboard is rendered to A4 landscape, 4 shots per page, with a title cover.</p>
      <label class="field">
        <span>Watermark <small class="hint">(optional — e.g. “DRAFT v3.2” or “CONFIDENTIAL”)</small></span>
        <input class="input" id="pdf-watermark" placeholder="Leave empty for no watermark" maxlength="60"
          data-keydown="pressMainButton" data-key="Enter">
      </label>
      <p class="hint">ℹ Watermark renders diagonally across every page at low opacity. Use it for unfinished drafts or NDA-shared
        review copies.</p>`,
    footer: html`
      <button class="button" data-click="closeDialog">Cancel</button>
      <button class="button accent" data-click="runPdfExport">EXPORT</button>`,
  });
}

const runPdfExport = oneAtATime(async (): Promise<void> => {
  const dialog = topDialog()!;
  const watermark = dialog.element.querySelector<HTMLInputElement>('#pdf-watermark')!.value.trim();
  dialog.close();
  renumberAll();
  const progress = progressToast();
  progress.tell('Generating PDF…');
  const file = await asked('PDF', () =>
    printStoryboard({ project: openProject(), watermark, addressOf: toSrc }),
  ).finally(progress.end);
  if (!file) return;
  tellSaved('PDF', file.path);
  await tellMissing(boardShots(openProject()));
});

publish({ exportToPDF, runPdfExport });
