import { filmFolder, openFilm } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, refuse } from '../../core/answers.ts';
import { sheetIn } from '../../film/cast/sheetPictures.ts';
import type { Studio } from '../../studio.ts';
import { makeSheet, SHEET_JOB } from './index.ts';
import { makeSheetInFilm } from './intoFilm.ts';
import { forgetSheets, keptSheets } from './kept.ts';
import { noteOpenSheet, planSheet } from './plan.ts';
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
      if (wish.charId) return makeSheetInFilm(studio, film, wish, { onProgress });
      return answering(async () => {
        const plan = await planSheet(film.folder, wish);
        if (!plan.ok) return plan;
        const { call, count, joins, owner, views } = plan;
        if (joins && count) {
          const { id, name } = owner!;
          return { ...refuse(`The sheet of ${name} is not finished.`), unfinished: { id, name, missing: views.slice(1) } };
        }
        return makeSheet(studio, film, wish, onProgress, {
          onNoted: ({ description, references }) =>
            noteOpenSheet(film.folder, wish.kind ?? 'character', { call, wish: plan.wish, owner: '', sheet: sheetIn(references[0]!)!, views }, description),
        });
      });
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
