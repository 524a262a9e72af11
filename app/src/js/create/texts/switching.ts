import { publish } from '../../common/operations.ts';
import { writePreference } from '../../common/preferences.ts';
import { holdsDraft, leaveFor, mayDropSheet } from '../navigation.ts';
import { S } from '../state.ts';
import { BUSY, toast } from '../work.ts';
import { CHOICE, zemroLang } from './index.ts';

/** Draws the desk anew: nobody could tell a label from the film's own words to translate it back. */
async function zemroSetLang(code: string): Promise<void> {
  if ((code !== 'de' && code !== 'en') || code === zemroLang() || holdsDraft()) return;
  if (S.busy) return toast(BUSY);
  if (!(await mayDropSheet())) return;
  writePreference(CHOICE, code);
  await leaveFor('create');
}

publish({ zemroSetLang });
