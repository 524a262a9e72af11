import type { Dialogs } from '../platform/dialogs/dialogs.ts';

/** Some systems give the window its focus back only a moment after the dialog has gone, and then without the keys. */
const ONCE_MORE_AFTER_MS = 150;

/**
 * After the last file dialog, however it ended, typing goes on in the page without a click. The window would cover another
 * one. `tell` hears whether one is open.
 */
export function returningFocus(dialogs: Dialogs, focusPage: () => void, tell: (isOpen: boolean) => void): Dialogs {
  let open = 0;
  const focus = (): void => {
    if (!open) focusPage();
  };
  const returning =
    <Q, A>(ask: (question: Q) => Promise<A>) =>
    (question: Q): Promise<A> => {
      open += 1;
      tell(true);
      return ask(question).finally(() => {
        open -= 1;
        if (!open) tell(false);
        focus();
        setTimeout(focus, ONCE_MORE_AFTER_MS).unref();
      });
    };
  return {
    ...dialogs,
    openFiles: returning(dialogs.openFiles),
    openFolder: returning(dialogs.openFolder),
    openFolders: returning(dialogs.openFolders),
    saveFile: returning(dialogs.saveFile),
  };
}
