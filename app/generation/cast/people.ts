import { messageOf, refuse, type Refusal } from '../../core/answers.ts';
import { bibleStillSays, dropCharacters, linesNaming, promptsNaming, renameCharacter } from '../../film/cast/castTags.ts';
import { takeIn } from '../../film/cast/joining.ts';
import { changeVoices } from '../../film/speech/recordings.ts';
import { changeProject, loadProject } from '../../project/projectFile/index.ts';
import type { Character, LoadedProject } from '../../project/records.ts';
import { knownAs } from '../../project/shotNames.ts';
import type { Machine } from '../../studio.ts';
import { sheetsTaken } from '../sheets/plan.ts';
import { addPhotos } from './photos.ts';
import type { AddedPhotos, CharacterWish, SavedCharacter } from './types.ts';

/** The cast of a film. Every change goes to the film as it is on disk by then, and never to anybody's older copy. */

export const GONE = 'Character not found';

function put(project: LoadedProject, { id, name, ...wish }: CharacterWish): SavedCharacter {
  const { characters } = project;
  if (id) {
    const stored = characters.find((one) => one.id === id);
    if (!stored) return refuse(GONE);
    const { name: before, description: described } = stored;
    if (name !== undefined) renameCharacter(project, stored, name);
    Object.assign(stored, wish);
    const outdated = promptsNaming(project, before, stored);
    const spoken = linesNaming(project, before, stored);
    const stale = bibleStillSays(project, stored, described);
    return {
      ok: true,
      id,
      ...(outdated.length && { promptsWithOldName: outdated.map(knownAs) }),
      ...(spoken.length && { linesWithOldName: spoken.map(knownAs) }),
      ...(stale && { bibleStillSays: stale }),
    };
  }
  // What is left out gets its usual value with the next load.
  const newcomer = { ...wish, id: crypto.randomUUID().slice(0, 16), name } as Character;
  if (wish.references?.length) return { ok: true, id: takeIn(characters, newcomer).id };
  characters.push(newcomer);
  return { ok: true, id: newcomer.id };
}

/** Changes what is given of somebody of the cast, or adds them. Without an id they are new, or waited for these pictures. */
export async function saveCharacter(film: string, wish: CharacterWish): Promise<SavedCharacter> {
  const saved = await changeProject(film, (project) => {
    let answer: SavedCharacter = refuse(GONE);
    changeVoices(project, () => void (answer = put(project, wish)));
    return answer;
  });
  if (saved.ok) await sheetsTaken(film, wish.references ?? []).catch((error: unknown) => console.warn('[cast]', messageOf(error)));
  return saved;
}

/** Nobody's shots name them any more; their pictures stay. */
export const deleteCharacter = (film: string, id: string): Promise<{ ok: true }> =>
  changeProject(film, (project) => {
    dropCharacters(project, new Set([id]));
    return { ok: true };
  });

/** Copies pictures into the film as references of somebody. */
export async function addReferences(studio: Machine, film: string, id: string, pictures: readonly string[]): Promise<AddedPhotos> {
  const character = (await loadProject(film)).characters.find((one) => one.id === id);
  if (!character) return refuse(GONE);
  const { addedPaths, failed } = await addPhotos(studio, film, character, pictures);
  if (!addedPaths.length) return refuse(failed.map(({ error }) => error).join(' '));
  return changeProject(film, ({ characters }): AddedPhotos | Refusal => {
    const stored = characters.find((one) => one.id === id);
    if (!stored) return refuse(GONE);
    stored.references.push(...addedPaths);
    return { ok: true as const, addedPaths, character: stored, failed };
  });
}
