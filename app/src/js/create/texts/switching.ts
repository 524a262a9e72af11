import { api } from '../../common/api.ts';
import { findOperation, publish } from '../../common/operations.ts';
import { writePreference } from '../../common/preferences.ts';
import { S } from '../state.ts';
import { toast } from '../work.ts';
import { CHOICE, zemroLang } from './index.ts';

/** Draws the desk anew: nobody could tell a label from the film's own words to translate it back. */
async function zemroSetLang(code: string): Promise<void> {
  if ((code !== 'de' && code !== 'en') || code === zemroLang()) return;
  if (findOperation('holdNewFilmDraft')?.()) return;
  if (S.busy) return toast('Erst fertig werden oder abbrechen — es läuft gerade etwas.');
  writePreference(CHOICE, code);
  const refused = await api.navigate('create');
  if (refused) toast(refused.error);
}

publish({ zemroSetLang });
