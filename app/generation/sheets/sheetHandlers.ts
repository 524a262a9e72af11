import { filmFolder, openFilm } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, refuse } from '../../core/answers.ts';
import type { Studio } from '../../studio.ts';
import { makeSheet, SHEET_JOB } from './index.ts';
import { makeSheetInFilm } from './intoFilm.ts';
import { forgetSheets, keptSheets } from './kept.ts';
import type { SheetProgress } from './types.ts';

type SheetMember = 'generateCharacterSheet' | 'cancelCharacterSheet' | 'listKeptSheets' | 'dropKeptSheet';

/** Sheets that pages order. */
export function sheetHandlers(studio: Studio): Handlers<SheetMember> {
  const { jobs, session } = studio;
  return {
    async generateCharacterSheet(wish) {
      const open = openFilm(session);
      if (!open.ok) return open;
      const { film } = open;
      const onProgress = (step: SheetProgress): void => studio.send('charsheet:progress', step);
      return wish.charId ? makeSheetInFilm(studio, film, wish, { onProgress }) : makeSheet(studio, film, wish, onProgress);
    },
    cancelCharacterSheet() {
      jobs.stop(SHEET_JOB);
      return { ok: true };
    },
    listKeptSheets() {
      const film = filmFolder(session);
      return film ? keptSheets(film) : [];
    },
    dropKeptSheet: (references) =>
      answering(async () => {
        const film = filmFolder(session);
        if (!film) return refuse('No project');
        await forgetSheets(film, references);
        return { ok: true };
      }),
  };
}
