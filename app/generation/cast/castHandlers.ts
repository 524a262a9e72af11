import { NO_PROJECT, filmFolder, sessionMark } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, messageOf, refuse, type Answer } from '../../core/answers.ts';
import { asText } from '../../core/values.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { changeProject, loadProject } from '../../project/projectFile/index.ts';
import type { Character } from '../../project/records.ts';
import type { Studio } from '../../studio.ts';
import { forgetSheets } from '../sheets/kept.ts';
import { exportCast } from './exportCast.ts';
import { addPhotos } from './photos.ts';
import { importCharactersFrom, scanProjectCharacters } from './takeOver.ts';
import type { AddedPhotos, CastScan, CharacterWish } from './types.ts';

/** The film's cast. Every change goes to the film as it is on disk by then, and never to anybody's older copy. */

const PICTURES = ['png', 'jpg', 'jpeg', 'webp', 'gif', 'bmp', 'tif', 'tiff', 'avif', 'heic', 'heif'];
const KINDS = [{ name: 'Images', extensions: PICTURES }, { name: 'All Files', extensions: ['*'] }];

/** Changes somebody of the cast, or adds them. Without an id they are new. */
export async function saveCharacter(film: string, wish: CharacterWish): Promise<Answer<{ id: string }>> {
  const id = asText(wish.id) || crypto.randomUUID().slice(0, 16);
  const saved = await changeProject(film, ({ characters }) => {
    const stored = characters.find((one) => one.id === id);
    if (stored) Object.assign(stored, wish);
    // What is left out gets its usual value with the next load.
    else characters.push({ ...wish, id } as Character);
    return { ok: true as const, id };
  });
  await forgetSheets(film, wish.references).catch((error: unknown) => console.warn('[cast]', messageOf(error)));
  return saved;
}

type CastMember =
  | 'listCharacters' | 'saveCharacter' | 'deleteCharacter' | 'pickCharacterRef' | 'removeCharacterRef'
  | 'pickCharSourceProject' | 'importCharsFromProject' | 'exportCharacterSheet';

export function castHandlers(studio: Studio): Handlers<CastMember> {
  const { platform: { dialogs }, session } = studio;

  return {
    async listCharacters() {
      const folder = filmFolder(session);
      return folder ? loadProject(folder).then(({ characters }) => characters, () => []) : [];
    },

    saveCharacter: (wish) =>
      answering(() => {
        const folder = filmFolder(session);
        return folder ? saveCharacter(folder, wish) : refuse('No project');
      }),

    deleteCharacter: (id) =>
      answering(async () => {
        const folder = filmFolder(session);
        if (!folder) return { ok: false };
        return changeProject(folder, (project) => {
          project.characters = project.characters.filter((one) => one.id !== id);
          for (const shot of boardShots(project)) shot.characters = shot.characters.filter((one) => one !== id);
          return { ok: true };
        });
      }),

    pickCharacterRef: (id) =>
      answering<AddedPhotos>(async () => {
        const folder = filmFolder(session);
        if (!folder) return refuse(NO_PROJECT);
        const hasLeft = sessionMark(session);
        const question = { title: 'Select character reference image', kinds: KINDS, several: true };
        const picked = await dialogs.openFiles(question).catch((error: unknown) => refuse(`Could not open file picker: ${messageOf(error)}`));
        if (!Array.isArray(picked)) return picked;
        if (!picked.length) return { ok: true, addedPaths: [], cancelled: true };
        const changed = hasLeft();
        if (changed) return changed;

        const character = (await loadProject(folder)).characters.find((one) => one.id === id);
        if (!character) return refuse('Character not found');
        const { addedPaths, failed } = await addPhotos(studio, folder, character, picked);
        if (!addedPaths.length) return refuse(failed.map(({ error }) => error).join(' '));
        return changeProject(folder, ({ characters }) => {
          const stored = characters.find((one) => one.id === id);
          if (!stored) return refuse('Character not found');
          stored.references.push(...addedPaths);
          return { ok: true as const, addedPaths, character: stored, failed };
        });
      }),

    removeCharacterRef: (id, path) =>
      answering(async () => {
        const folder = filmFolder(session);
        if (!folder) return { ok: false };
        return changeProject(folder, ({ characters }) => {
          const stored = characters.find((one) => one.id === id);
          if (!stored) return { ok: false };
          stored.references = stored.references.filter((one) => one !== path);
          return { ok: true };
        });
      }),

    pickCharSourceProject: () =>
      answering<CastScan | { ok: true; cancelled: true }>(async () => {
        if (!filmFolder(session)) return refuse(NO_PROJECT);
        const question = { title: 'Projekt wählen, aus dem die Charaktere übernommen werden' };
        const picked = await dialogs.openFolder(question).catch((error: unknown) => refuse(`Could not open the folder picker: ${messageOf(error)}`));
        if (picked === null) return { ok: true, cancelled: true };
        return typeof picked === 'string' ? scanProjectCharacters(studio, picked) : picked;
      }),

    importCharsFromProject: (wish) => importCharactersFrom(studio, wish),
    exportCharacterSheet: ({ charId } = {}) => exportCast(studio, { charId }),
  };
}
