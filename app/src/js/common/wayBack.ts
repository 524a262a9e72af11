import { api } from './api.ts';
import { forgetPreference, readPreference, writePreference } from './preferences.ts';

/** The settings page leads back to where its user came from. */
const MARK = 'zemro-back-to';
const PAGES = ['projects', 'create', 'storyboard'] as const;

export const markWayBack = (page: (typeof PAGES)[number]): void => writePreference(MARK, page);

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
  await api.navigate(PAGES.find((page) => page === marked) ?? 'projects');
}
