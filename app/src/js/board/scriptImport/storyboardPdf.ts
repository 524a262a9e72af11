/*
 * Imports a storyboard PDF through the server, with a progress notice meanwhile. The first call
 * goes out without consent; if it comes back refused with a page count, the user is asked and the
 * same call is repeated with `true`. Progress events arrive apart from that call, through a
 * listener registered on load, and share `isRunning` and `unread` with it.
 */
import { answering, CANCELLED, refuse } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { topDialog } from '../../common/dialog.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';
import { publish } from '../../common/operations.ts';
import { ask, tell } from '../../common/questions.ts';
import { progressToast, toast } from '../../common/toast.ts';
import { goProjects } from '../persistence/index.ts';

/** A storyboard that was drawn by hand becomes a film of its own. */

const notice = progressToast();
let isRunning = false;
let unread = 0;

async function importStoryboardPdf(): Promise<void> {
  if (isRunning) return toast('Storyboard import already running…');
  if (!(await hasKeyFor('drawings'))) return;
  // Taken before the first notice or question, so what closes at the end is the dialog the import
  // was started from.
  const dialog = topDialog();
  isRunning = true;
  unread = 0;
  notice.tell('STORYBOARD-PDF: pick the PDF, then an EMPTY target folder…');
  let answer = await answering(() => api.importStoryboardPdf());
  if (!answer.ok && 'pages' in answer) {
    const message = `This PDF has ${answer.pages} pages to read, and a model is paid for each page it reads.`;
    const isAgreed = await ask({ title: 'Read the whole storyboard?', message, yes: `Read ${answer.pages} pages`, no: 'Cancel' });
    // Declining becomes an ordinary refusal with CANCELLED, which ends below without an error
    // message.
    answer = isAgreed ? await answering(() => api.importStoryboardPdf(true)) : refuse(CANCELLED);
  }
  // Cleared before the closing messages, so progress that comes late can't write to a notice that
  // has ended.
  isRunning = false;
  notice.end();
  if (!answer.ok) {
    if (answer.error && answer.error !== CANCELLED) await tell({ title: 'Could not import the storyboard PDF', message: answer.error });
    return;
  }
  dialog?.close();
  // Whoever has gone on working meanwhile is not called away.
  const message = answer.told.join('\n\n');
  if (await ask({ title: '✓ STORYBOARD IMPORTED', message, yes: 'Open projects', no: 'Stay here' })) await goProjects();
}

api.onStoryboardPdfProgress((progress) => {
  // An import that an earlier page began tells its end to nobody.
  if (!isRunning) return;
  if (progress.phase === 'render') notice.tell('Storyboard: opening the pages…');
  else if (progress.phase === 'page-error') unread++;
  else if (progress.phase === 'read') {
    // Failed pages only add to the count; the number shows with the next page read, as in "reading
    // page 7/12… (2 could not be read)".
    const failed = unread > 0 ? ` (${unread} could not be read)` : '';
    notice.tell(`Storyboard: reading page ${progress.page}/${progress.total}…${failed}`);
  }
});

publish({ importStoryboardPdf });
