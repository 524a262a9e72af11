/*
 * Turns laid-out pages into a PDF and saves it where the user chooses. Printing comes first and
 * the dialog second, so closing the dialog discards a PDF that is already made.
 */
import { join } from 'node:path';
import { filmFolder } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, CANCELLED, refuse, type Answer } from '../../core/answers.ts';
import { allowedInNames, dayStamp } from '../../core/fileNames.ts';
import { textOrEmpty } from '../../core/values.ts';
import { atomicWrite } from '../../files/atomicWrite.ts';
import type { Studio } from '../../studio.ts';

const BUSY = 'Another PDF is still being made — wait for it to finish.';

/** Prints the pages that a page has laid out, and asks where the PDF is to go. */
export const boardPdfHandlers = ({ jobs, session, platform }: Studio): Handlers<'exportPDF'> => ({
  exportPDF: (document, options) =>
    answering<Answer<{ path: string }>>(async () => {
      const folder = filmFolder(session);
      if (!folder) return refuse('No project');
      const pages = document as string | Uint8Array;
      // Only an explicit false gives upright paper; a missing option means landscape, and a
      // missing size A4.
      const paper = { size: options?.pageSize ?? 'A4', landscape: options?.landscape !== false };
      const pdf = await jobs.run('pdf', BUSY, ({ signal }) =>
        platform.printPdf(pages, paper, signal).catch((error: unknown) => {
          // An abort becomes an ordinary refusal here; other errors go on to the surrounding
          // answering call.
          if (signal.aborted) return refuse(CANCELLED);
          throw error;
        }),
      );
      // Whatever isn't bytes is a refusal from the job, and is handed on before any dialog opens.
      if (!(pdf instanceof Uint8Array)) return pdf;
      const name = allowedInNames(textOrEmpty(options?.filename) || 'storyboard');
      const suggested = join(folder, `${name}_${dayStamp()}.pdf`);
      const path = await platform.dialogs.saveFile({ title: 'Save PDF', suggested, kinds: [{ name: 'PDF', extensions: ['pdf'] }] });
      if (!path) return refuse(CANCELLED);
      await atomicWrite(path, pdf);
      return { ok: true, path };
    }),
});
