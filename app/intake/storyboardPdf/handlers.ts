import { mkdir, readFile, rename, rmdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, CANCELLED, refuse } from '../../core/answers.ts';
import { allowedInNames } from '../../core/fileNames.ts';
import { uid } from '../../core/ids.ts';
import { createFresh } from '../../files/createFresh.ts';
import { countPages } from '../../files/pdf.ts';
import { filmOfStoryboard, folderForFilm } from '../../library/newProject.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { holdsFilm, saveProject } from '../../project/projectFile/index.ts';
import { loadApiKey } from '../../settings/keyVault.ts';
import { readSetting } from '../../settings/settings.ts';
import type { Studio } from '../../studio.ts';
import { accountOf } from './account.ts';
import { storyCoverageWarning } from './attach.ts';
import { importStoryboardPdf } from './index.ts';
import { PANELS } from './onePage.ts';
import { pagesPaidFor, paidPages } from './paidPages.ts';
import type { ImportedStoryboard } from './types.ts';

const TAKEN = 'This folder already contains a project — pick an empty folder.';
const AGAIN = 'To have the rest read as well, import the same PDF into another empty folder: only the pages that could not be read are paid for.';

/** A new folder inside another, with the drawings that were saved there. */
async function folderWithin(folder: string, name: string, drawings: readonly string[]): Promise<string> {
  const own = join(folder, await createFresh((one) => mkdir(join(folder, one)), name));
  await mkdir(join(own, PANELS));
  for (const drawing of drawings) await rename(join(folder, drawing), join(own, drawing));
  return own;
}

async function removeEmpty(...folders: readonly string[]): Promise<void> {
  // What somebody has put there meanwhile stays.
  for (const folder of folders) await rmdir(folder).catch(() => undefined);
}

/** More pages than a storyboard mostly has are not paid for unasked. */
const MOST_UNASKED = 60;

type Chosen = { pdfPath: string; chosen: string };

async function choose({ platform }: Studio): Promise<Chosen | undefined> {
  const kinds = [{ name: 'PDF', extensions: ['pdf'] }];
  const [pdfPath] = await platform.dialogs.openFiles({ title: 'Select a hand-drawn storyboard PDF', kinds });
  const chosen = pdfPath && (await platform.dialogs.openFolder({ title: 'Select an EMPTY folder for the new project' }));
  return pdfPath && chosen ? { pdfPath, chosen } : undefined;
}

/**
 * A storyboard that was drawn on paper becomes a film of its own. It is read to its end whichever film is open meanwhile.
 * Once its user signs out no further page is paid for, and the film is made of what there is.
 */
const importFilm = (studio: Studio, waiting: Chosen | undefined, wait: (chosen: Chosen) => void): Promise<ImportedStoryboard> =>
  answering<ImportedStoryboard>(async () => {
    const { database, ownJobs, session, userData, web } = studio;
    const user = session.current;
    const apiKey = loadApiKey(studio);
    if (!apiKey) return refuse('No Claude API key set — add one in Settings (the page reader uses Claude vision).');
    const picked = waiting ?? (await choose(studio));
    if (!picked) return refuse(CANCELLED);
    const { pdfPath, chosen } = picked;
    if (await holdsFilm(chosen)) return refuse(TAKEN);
    const order = { pdfPath, model: readSetting(studio, 'storyboardReadModel') };
    // The film has no folder yet, and the next attempt may choose another one for it.
    const pages = waiting ? 0 : (await countPages(await readFile(pdfPath))) - (await pagesPaidFor(userData, order));
    if (pages > MOST_UNASKED) {
      wait(picked);
      return { ...refuse(`This PDF has ${pages} pages to read.`), pages };
    }

    const name = basename(pdfPath).replace(/\.pdf$/i, '').normalize('NFC') || 'Storyboard';
    const place = await folderForFilm(studio, chosen, name);
    return ownJobs.run(`storyboard:${uid()}`, '', async (): Promise<ImportedStoryboard> => {
      const { kept, toReadAgain, forget } = await paidPages(userData, order);
      const { storyboard, ...account } = await importStoryboardPdf(web, {
        ...order,
        projectFolder: place,
        apiKey,
        name,
        kept,
        mayAsk: () => session.current === user,
        onProgress: (progress) => studio.send('storyboardPdf:progress', progress),
      });
      if (!account.shotCount) {
        await forget();
        if (place !== chosen) await removeEmpty(join(place, PANELS), place);
        return refuse('No shot panels were detected in that PDF.');
      }
      const film = filmOfStoryboard(studio, storyboard);
      // Reading takes minutes and money, and somebody may have begun a film there meanwhile.
      const isApart = await holdsFilm(place);
      const drawings = new Set(boardShots(film).flatMap(({ src }) => src || []));
      const folderPath = isApart ? await folderWithin(place, allowedInNames(name), [...drawings]) : place;
      await saveProject(folderPath, film);
      // Whoever tries again for the pages that could not be read pays for those alone, unless none of them is worth it.
      const isWorthAnother = (await toReadAgain(account.unreadPages)).length > 0;
      if (!isWorthAnother) await forget();
      const id = database.linkProject(folderPath, storyboard.name, storyboard.color);
      const elsewhere = isApart ? [`Another film was begun in the folder you chose, so this one is in ${folderPath}.`] : [];
      return { ok: true, id, folderPath, told: [...accountOf(account), ...(isWorthAnother ? [AGAIN] : []), ...elsewhere], warning: storyCoverageWarning(account), ...account };
    });
  });

/** The page that began an import may have been left minutes before its end, which nobody would hear of. */
function tellEnd({ platform }: Studio, answer: ImportedStoryboard): void {
  if (!answer.ok && answer.error === CANCELLED) return;
  const question = answer.ok
    ? { title: 'Storyboard imported', message: 'Your storyboard is a film now, and stands among your projects.', detail: answer.told.join('\n\n') }
    : { title: 'Could not import the storyboard PDF', message: answer.error };
  platform.dialogs.message({ kind: 'warning', ...question, buttons: ['OK'] }).catch((error: unknown) => console.error('[storyboard]', question.message, error));
}

export function storyboardPdfHandlers(studio: Studio): Handlers<'importStoryboardPdf'> {
  let waiting: Chosen | undefined;
  return {
    async importStoryboardPdf(isAgreed) {
      const asking = studio.page();
      const agreed = isAgreed === true ? waiting : undefined;
      waiting = undefined;
      if (isAgreed && !agreed) return refuse(CANCELLED);
      const answer = await importFilm(studio, agreed, (chosen) => (waiting = chosen));
      if (studio.page() !== asking) tellEnd(studio, answer);
      return answer;
    },
  };
}
