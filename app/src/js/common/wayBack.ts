import { api } from './api.ts';
import { forgetPreference, readPreference, writePreference } from './preferences.ts';

/** The settings page leads back to where its user came from; the projects page needs no mark. */
const MARK = 'zemro-back-to';
const PAGES = ['create', 'storyboard'];

export const markWayBack = (page: 'create' | 'storyboard'): void => writePreference(MARK, page);

const KEY = 'zemro-wanted-key';

/** The settings page begins with this key. */
export const markWantedKey = (id: string): void => writePreference(KEY, id);

export function takeWantedKey(): string {
  const id = readPreference(KEY);
  forgetPreference(KEY);
  return id;
}

export async function goBack(): Promise<void> {
  const marked = readPreference(MARK);
  forgetPreference(MARK);
  await api.navigate(PAGES.includes(marked) ? marked : 'projects');
}
