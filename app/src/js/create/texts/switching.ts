import { publish } from '../../common/operations.ts';
import { forgetPreference, readPreference, writePreference } from '../../common/preferences.ts';
import { holdsDraft, leaveFor, mayDropSheet } from '../navigation.ts';
import { S, shotIdx, type Step } from '../state.ts';
import { isBusy } from '../work.ts';
import { CHOICE, zemroLang } from './index.ts';

const PLACE = 'zemro-create-place';

/** Where the desk was before it was drawn in another language. */
export function takePlace(): void {
  const [step, shotId] = readPreference(PLACE).split(' ');
  forgetPreference(PLACE);
  const index = shotIdx(shotId ?? '');
  if (index < 0) return;
  S.step = Number(step) as Step;
  S.sel = index;
}

/** Draws the desk anew: nobody could tell a label from the film's own words to translate it back. */
async function zemroSetLang(code: string): Promise<void> {
  if ((code !== 'de' && code !== 'en') || code === zemroLang() || holdsDraft()) return;
  if (isBusy()) return;
  if (!(await mayDropSheet())) return;
  writePreference(CHOICE, code);
  const shot = S.shots[S.sel];
  if (shot) writePreference(PLACE, `${S.step} ${shot.id}`);
  await leaveFor('create');
}

publish({ zemroSetLang });
