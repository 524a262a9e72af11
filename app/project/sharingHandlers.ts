import { resolve } from 'node:path';
import { NO_PROJECT, filmFolder } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, CANCELLED, refuse } from '../core/answers.ts';
import { isWithin } from '../files/isWithin.ts';
import type { Studio } from '../studio.ts';
import { collectToFolder, type FindTable } from './collectToFolder.ts';
import { compressImagesForPdf } from './pdfImages.ts';
import type { CollectedProject } from './types.ts';

/** What the open film is handed on as. */
export const sharingHandlers = ({ platform, session }: Studio, findTable: FindTable): Handlers<'collectProject' | 'pdfPrepareImages'> => ({
  collectProject: (options) =>
    answering<CollectedProject>(async () => {
      const folder = filmFolder(session);
      if (!folder) return refuse(NO_PROJECT);
      const chosen = await platform.dialogs.openFolder({ title: 'Choose a destination folder for the project copy' });
      return chosen ? collectToFolder(folder, chosen, options ?? {}, findTable) : refuse(CANCELLED);
    }),

  async pdfPrepareImages(paths, options) {
    const folder = filmFolder(session);
    if (!folder) return {};
    const resolveAbs = (path: string): string | null => {
      const file = resolve(folder, path);
      return isWithin(folder, file) ? file : null;
    };
    return compressImagesForPdf(paths, { ...options, resolveAbs });
  },
});
