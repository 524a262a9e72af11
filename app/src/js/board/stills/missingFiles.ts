import { momentStill } from '../../../../film/shotReferences.ts';
import type { Project, Shot } from '../../../../project/records.ts';
import { api } from '../../common/api.ts';
import { castOf } from './references.ts';

/** References whose files are not where the film says. They are not sent, whatever else a dialog would promise. */
const missing = new Set<string>();

export const missingFiles: ReadonlySet<string> = missing;

export const noteMissing = (path: string): void => void missing.add(path);

/** How many pictures there really are to show a model. */
export const usableRefs = (film: Pick<Project, 'characters'>, shot: Shot): number =>
  [...shot.references, ...castOf(film, shot).flatMap(({ references }) => references)].filter((path) => !missing.has(path)).length;

/** Looks for everything that these shots may send along. */
export async function lookForFiles(film: Project, shots: readonly Shot[]): Promise<void> {
  const places = new Map(film.locations.map(({ id, references }) => [id, references]));
  const paths = shots.flatMap((shot) => [
    momentStill(film, shot),
    ...shot.references,
    ...(places.get(shot.locationId ?? '') ?? []),
    ...castOf(film, shot).flatMap(({ references }) => references),
  ]);
  const gone = await api.missingFiles([...new Set(paths)]).catch(() => []);
  missing.clear();
  gone.forEach(noteMissing);
}
