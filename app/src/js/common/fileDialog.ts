import { api } from './api.ts';
import { topDialog, type Dialog } from './dialog.ts';
import { ask } from './questions.ts';

/**
 * One click beside a file dialog of the system can put it behind the window, where nobody finds it again, and the work that
 * asks for a file would wait for ever. Whoever is back in the window while one is open can do without it.
 */

/** On a busy machine a dialog takes a while to appear, and some systems leave the window its focus then. */
const SHOWN_WITHIN_MS = 5000;
/** The window may be given its focus once more after the dialog before this one, and after the question. */
const SETTLED_AFTER_MS = 1000;
/** Whoever has looked for the dialog in vain. */
const ONCE_MORE_AFTER_MS = 20_000;

/** Since when a dialog has been left alone, or 0 while none is open. */
let since = 0;
let late: ReturnType<typeof setTimeout>;
let question: Dialog | undefined;

function offerToClose(): void {
  if (!since || Date.now() - since < SETTLED_AFTER_MS || question?.isOpen() || !document.hasFocus()) return;
  void ask({
    title: 'A file dialog is still open',
    message: 'It may lie behind this window. What was begun waits for it.',
    yes: 'CLOSE THE FILE DIALOG',
    no: 'LEAVE IT OPEN',
  }).then((isAgreed) => {
    if (isAgreed) return api.dismissFileDialog();
    if (!since) return undefined;
    clearTimeout(late);
    since = Date.now();
    late = setTimeout(offerToClose, ONCE_MORE_AFTER_MS);
    return undefined;
  });
  question = topDialog();
}

api.onFileDialog(({ isOpen }) => {
  clearTimeout(late);
  since = isOpen ? Date.now() : 0;
  if (isOpen) late = setTimeout(offerToClose, SHOWN_WITHIN_MS);
  else question?.close();
});
window.addEventListener('focus', offerToClose);
