import { api } from './api.ts';
import { keptName, strayNames, type OfFilm } from './keptNames.ts';
import { keepRecord, readRecord, recordNames } from './keptRecords.ts';
import { forgetPreference, preferenceNames, readPreference, writePreference } from './preferences.ts';

/** Before anything kept is looked for: what was kept while the film lay elsewhere, or had no id, is its own again. */
export async function bringKeptAlong(film: OfFilm): Promise<void> {
  const records = await recordNames().catch((): string[] => []);
  // What was saved since leaves an empty one behind.
  const names = [...preferenceNames().filter(readPreference), ...records];
  if (!strayNames(names, film, () => true).length) return;
  const films = await api.listProjects().catch(() => undefined);
  const isThere = (folder: string): boolean =>
    !films || films.some((one) => one.folder_path === folder && (one.isSilent === true || (one.exists && (one.film_id ?? film.id) === film.id)));
  for (const { name, kind } of strayNames(names, film, (folder) => !isThere(folder))) {
    if (records.includes(name)) {
      await keepRecord(keptName(kind, film), (await readRecord(name)) as object);
      await keepRecord(name);
    } else {
      writePreference(keptName(kind, film), readPreference(name));
      forgetPreference(name);
    }
  }
}
