import { answering } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { mayLeaveFilm } from '../../common/leavingFilm.ts';
import { openFilm } from '../../common/openingFilm.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { takeFilm } from '../film.ts';
import { S } from '../state.ts';
import { LOCK_WARNING } from '../texts/more.ts';
import { T } from '../texts/index.ts';
import { setBusy, toast } from '../work.ts';

const OPENING = 'Öffne Film …';

const LEAVING = {
  title: 'Es ist noch etwas in Arbeit',
  message: 'ZEMRO arbeitet noch am offenen Film. Was nicht fertig ist, geht beim Wechsel verloren, auch wenn es bezahlt ist.',
  yes: 'OK',
  no: 'ABBRECHEN',
};

async function isSure(): Promise<boolean> {
  setBusy(false);
  const isAgreed = await ask({ title: 'Trotzdem öffnen?', message: LOCK_WARNING, yes: 'OK', no: 'ABBRECHEN', danger: true });
  if (isAgreed) setBusy(true, OPENING);
  return isAgreed;
}

/** Opens one of the user's films on the desk; answers whether it is there. */
export async function openProject(id: number): Promise<boolean> {
  if (S.busy || !(await mayLeaveFilm(id, LEAVING)) || S.busy) return false;
  setBusy(true, OPENING);
  const opened = await openFilm(id, isSure, { stay: true });
  const loaded = opened?.ok && (await answering(() => api.loadProject()));
  setBusy(false);
  if (loaded && 'acts' in loaded) {
    takeFilm(loaded);
    return true;
  }
  if (loaded) toast(loaded.error ? T('Projektdatei konnte nicht gelesen werden: ') + loaded.error : 'Projektdatei konnte nicht gelesen werden.');
  else if (opened && !opened.ok) toast(opened.error || 'Film ließ sich nicht öffnen.');
  return false;
}

publish({ openProject });
