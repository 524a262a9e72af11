/*
 * Switches the desk to another film by its id. It first asks whether the sheet and the current
 * film may be left, then opens the film, reads it and gives it to takeFilm. Until the new film has
 * been read, the one on the desk stays untouched, so a failure leaves it in place.
 */
import { answering } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { mayLeaveFilm } from '../../common/leavingFilm.ts';
import { openFilm } from '../../common/openingFilm.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { takeFilm } from '../film.ts';
import { mayDropSheet } from '../navigation.ts';
import { S } from '../state.ts';
import { LOCK_WARNING } from '../texts/more.ts';
import { T } from '../texts/index.ts';
import { isBusy, toast, whileBusy } from '../work.ts';

const LEAVING = {
  title: 'Es ist noch etwas in Arbeit',
  message: 'ZEMRO arbeitet noch am offenen Film. Was nicht fertig ist, geht beim Wechsel verloren, auch wenn es bezahlt ist.',
  yes: 'OK',
  no: 'ABBRECHEN',
};

const isSure = (): Promise<boolean> => ask({ title: 'Trotzdem öffnen?', message: LOCK_WARNING, yes: 'OK', no: 'ABBRECHEN', danger: true });

/** Opens one of the user's films on the desk; answers whether it is there. */
export async function openProject(id: number): Promise<boolean> {
  // The order matters: the questions come only if the desk is free, and S.busy is looked at again
  // because other work may have begun while they were waiting for an answer.
  if (isBusy() || !(await mayDropSheet()) || !(await mayLeaveFilm(id, LEAVING)) || S.busy) return false;
  const [opened, loaded] = await whileBusy('Öffne Film …', async () => {
    const opened = await openFilm(id, isSure, { stay: true });
    // The film is read only if opening succeeded; otherwise loaded is falsy and the messages below
    // depend on opened alone.
    return [opened, opened?.ok && (await answering(() => api.loadProject()))] as const;
  });
  if (loaded && 'acts' in loaded) {
    takeFilm(loaded);
    return true;
  }
  // If openFilm gave no answer at all, neither branch applies and the desk stays silent.
  if (loaded) toast(loaded.error ? T('Projektdatei konnte nicht gelesen werden: ') + loaded.error : 'Projektdatei konnte nicht gelesen werden.');
  else if (opened && !opened.ok) toast(opened.error || 'Film ließ sich nicht öffnen.');
  return false;
}

publish({ openProject });
