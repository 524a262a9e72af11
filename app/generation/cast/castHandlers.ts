import { NO_PROJECT, filmFolder, sessionMark } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, messageOf, refuse } from '../../core/answers.ts';
import { FOREIGN_PICTURE_EXTS, IMAGE_EXTS } from '../../core/mediaExtensions.ts';
import { changeProject, loadProject } from '../../project/projectFile/index.ts';
import type { Studio } from '../../studio.ts';
import { exportCast } from './exportCast.ts';
import { addReferences, deleteCharacter, saveCharacter } from './people.ts';
import { importCharactersFrom, scanProjectCharacters } from './takeOver.ts';
import type { AddedPhotos, CastScan } from './types.ts';

const KINDS = [{ name: 'Images', extensions: [...IMAGE_EXTS, ...FOREIGN_PICTURE_EXTS] }, { name: 'All Files', extensions: ['*'] }];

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
        return deleteCharacter(folder, id);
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
        return addReferences(studio, folder, id, picked);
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
        const film = filmFolder(session);
        if (!film) return refuse(NO_PROJECT);
        const question = { title: 'Projekt wählen, aus dem die Charaktere übernommen werden' };
        const picked = await dialogs.openFolder(question).catch((error: unknown) => refuse(`Could not open the folder picker: ${messageOf(error)}`));
        if (picked === null) return { ok: true, cancelled: true };
        return typeof picked === 'string' ? scanProjectCharacters(film, picked) : picked;
      }),

    async importCharsFromProject(wish) {
      const film = filmFolder(session);
      return film ? importCharactersFrom(film, wish, sessionMark(session)) : refuse(NO_PROJECT);
    },

    async exportCharacterSheet({ charId } = {}) {
      const film = filmFolder(session);
      const whereTo = (): Promise<string | null> => dialogs.openFolder({ title: 'Wohin sollen die Figurenblätter?' });
      return film ? exportCast(film, { charId, whereTo }) : refuse('No project open.');
    },
  };
}
