import { momentStill } from '../../../../film/shotReferences.ts';
import type { Project, Shot } from '../../../../project/records.ts';
import { toSrc } from '../media.ts';
import { castOf } from './references.ts';

/** References whose files are not where the film says. They are not sent, whatever else a dialog would promise. */
const missing = new Set<string>();

export const missingFiles: ReadonlySet<string> = missing;

export const forgetMissing = (): void => missing.clear();
export const noteMissing = (path: string): void => void missing.add(path);

const isGone = (path: string): Promise<boolean> =>
  fetch(toSrc(path), { method: 'HEAD' }).then(({ ok }) => !ok, () => true);

/** Looks for everything that these shots may send along, and answers whether some of it is gone. */
export async function lookForFiles(film: Project, shots: readonly Shot[]): Promise<boolean> {
  missing.clear();
  const places = new Map(film.locations.map(({ id, references }) => [id, references]));
  const paths = shots.flatMap((shot) => [
    momentStill(film, shot),
    ...shot.references,
    ...(places.get(shot.locationId ?? '') ?? []),
    ...castOf(film, shot).flatMap(({ references }) => references),
  ]);
  await Promise.all([...new Set(paths)].map(async (path) => {
    if (path && (await isGone(path))) noteMissing(path);
  }));
  return missing.size > 0;
}
