import { resolve } from 'node:path';
import { isFile } from '../../files/exists.ts';
import { castPhotos, stillReferences, type Reference } from '../../film/prompts/shotReferences.ts';
import type { Project, Shot } from '../../project/records.ts';
import type { Slot } from '../types.ts';
import { REF_HARD_CAP, type TakesRefs } from '../../film/prompts/refSlots.ts';

/** A reference and the file that it is. */
export type SentReference = Reference & { file: string };

/** Chooses references among the files that are there. */
async function present(folder: string, choose: (isThere?: (path: string) => boolean) => Reference[]): Promise<SentReference[]> {
  const missing = new Set<string>();
  for (;;) {
    const chosen = choose((path) => !missing.has(path)).map((reference) => ({ ...reference, file: resolve(folder, reference.path) }));
    const found = await Promise.all(chosen.map(({ file }) => isFile(file)));
    if (found.every(Boolean)) return chosen;
    // What takes the place of a missing one may be missing too.
    chosen.forEach(({ path }, index) => found[index] || missing.add(path));
  }
}

type Asked = { proj: Project; shot: Shot; folder: string };

/** Everything that a still of this shot sends along, in order. */
export const referencesOf = ({ proj, shot, folder }: Asked, model: TakesRefs, slot: Slot = 'src'): Promise<SentReference[]> =>
  present(folder, (isThere) => stillReferences(proj, shot, model, isThere, undefined, slot === 'srcLast'));

/** The people that a clip is shown beside its first frame. */
export const castReferencesOf = ({ proj, shot, folder }: Asked): Promise<SentReference[]> =>
  present(folder, (isThere) => castPhotos(proj, shot, REF_HARD_CAP, isThere));
