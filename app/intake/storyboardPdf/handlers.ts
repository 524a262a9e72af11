import { basename, join } from 'node:path';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, CANCELLED, refuse } from '../../core/answers.ts';
import { isFile } from '../../files/exists.ts';
import { withAnchor } from '../../project/library/newProject.ts';
import { normalizeProject, PROJECT_FILE, saveProject } from '../../project/projectFile/index.ts';
import { loadApiKey } from '../../settings/keyVault.ts';
import { readSetting } from '../../settings/settings.ts';
import type { Studio } from '../../studio.ts';
import { storyCoverageWarning } from './attach.ts';
import { importStoryboardPdf } from './index.ts';

const TAKEN = 'This folder already contains a project — pick an empty folder.';

/**
 * A storyboard that was drawn on paper becomes a film of its own. It is read to its end whichever film is open meanwhile.
 * Once its user signs out no further page is paid for, and the film is made of what there is.
 */
export const storyboardPdfHandlers = (studio: Studio): Handlers<'importStoryboardPdf'> => ({
  importStoryboardPdf: () =>
    answering(async () => {
      const { database, platform, session, web } = studio;
      const user = session.current;
      const apiKey = loadApiKey(studio);
      if (!apiKey) return refuse('No Claude API key set — add one in Settings (the page reader uses Claude vision).');
      const kinds = [{ name: 'PDF', extensions: ['pdf'] }];
      const [pdfPath] = await platform.dialogs.openFiles({ title: 'Select a hand-drawn storyboard PDF', kinds });
      if (!pdfPath) return refuse(CANCELLED);
      const folderPath = await platform.dialogs.openFolder({ title: 'Select an EMPTY folder for the new project' });
      if (!folderPath) return refuse(CANCELLED);
      const isTaken = (): Promise<boolean> => isFile(join(folderPath, PROJECT_FILE));
      if (await isTaken()) return refuse(TAKEN);

      const { storyboard, ...account } = await importStoryboardPdf(web, {
        pdfPath,
        projectFolder: folderPath,
        apiKey,
        model: readSetting(studio, 'storyboardReadModel'),
        name: basename(pdfPath).replace(/\.pdf$/i, '') || 'Storyboard',
        mayAsk: () => session.current === user,
        onProgress: (progress) => studio.send('storyboardPdf:progress', progress),
      });
      if (!account.shotCount) return refuse('No shot panels were detected in that PDF.');
      // Reading takes minutes, in which somebody may have begun a film there.
      if (await isTaken()) return refuse(TAKEN);
      await saveProject(folderPath, normalizeProject(withAnchor(studio, storyboard)));
      const id = database.linkProject(folderPath, storyboard.name, storyboard.color);
      return { ok: true as const, id, folderPath, warning: storyCoverageWarning(account), ...account };
    }),
});
