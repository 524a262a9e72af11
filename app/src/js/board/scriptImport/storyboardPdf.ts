import { CANCELLED, messageOf, refuse } from '../../../../core/answers.ts';
import { asText } from '../../../../core/values.ts';
import { api } from '../../common/api.ts';
import { topDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { tell } from '../../common/questions.ts';
import { progressToast, toast } from '../../common/toast.ts';
import { goProjects } from '../persistence/index.ts';

/** A storyboard that was drawn by hand becomes a film of its own. */

const READING_MS = 8000;
const LEAVE_AFTER_MS = 1200;

const notice = progressToast();
let isRunning = false;

async function importStoryboardPdf(): Promise<void> {
  if (isRunning) return toast('Storyboard import already running…');
  const dialog = topDialog();
  isRunning = true;
  notice.tell('STORYBOARD-PDF: pick the PDF, then an EMPTY target folder…');
  const answer = await api.importStoryboardPdf().catch((error: unknown) => refuse(messageOf(error)));
  isRunning = false;
  notice.end();
  if (!answer.ok) {
    if (answer.error && answer.error !== CANCELLED) await tell({ title: 'Could not import the storyboard PDF', message: answer.error });
    return;
  }
  dialog?.close();
  const { shotCount, pages, missBox } = answer;
  const missing = missBox ? ` — ${asText(missBox)} panel(s) could not be cropped (those shots kept their caption only)` : '';
  toast(`✓ STORYBOARD IMPORTED — ${asText(shotCount)} shots from ${asText(pages)} page(s)${missing}. Opening projects…`, READING_MS);
  setTimeout(goProjects, LEAVE_AFTER_MS);
}

api.onStoryboardPdfProgress(({ phase, page, total }) => {
  if (phase === 'render') notice.tell('Storyboard: rendering pages…');
  else if (phase === 'read') notice.tell(`Storyboard: reading page ${asText(page)}/${asText(total)}…`);
  else if (phase === 'page-error') toast(`⚠ Storyboard page ${asText(page)} could not be read — skipped`);
});

publish({ importStoryboardPdf });
