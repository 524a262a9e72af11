import { join } from 'node:path';
import { filmFolder } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, messageOf, refuse } from '../../core/answers.ts';
import { idCharacters } from '../../core/ids.ts';
import { turns } from '../../core/turns.ts';
import { asText, isDict } from '../../core/values.ts';
import { atomicWrite } from '../../files/atomicWrite.ts';
import { ifThere } from '../../files/ifThere.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import { readRegular } from '../../files/regularFile.ts';
import { ensureFolder } from '../../files/wholeFile.ts';
import type { Studio } from '../../studio.ts';
import type { SavedScene } from '../types.ts';

/** The 3D scenes of shots: kept for the editor, which alone knows what is in them. */

const FOLDER = 'scenes';

export const _safeSceneId = (shotId: unknown): string => idCharacters(asText(shotId));

export function sceneHandlers({ session }: Studio): Handlers<'saveScene' | 'loadScene'> {
  const inTurn = turns();

  return {
    async saveScene(shotId, scene) {
      const folder = filmFolder(session);
      if (!folder) return { ok: false };
      const id = _safeSceneId(shotId);
      if (!id) return refuse('Invalid shot id');
      if (!isDict(scene)) return refuse('There is no scene to save.');
      const path = `${FOLDER}/${id}.json`;
      return inTurn(join(folder, path), () =>
        answering<SavedScene>(async () => {
          const scenes = await ensureFolder(join(folder, FOLDER));
          // Ids come with the film, and with them the name of the file that is replaced.
          if (!(await isReallyWithin(folder, scenes))) return refuse(`The folder “${FOLDER}” of this film is a link to another place. Move it into the film.`);
          await atomicWrite(join(folder, path), JSON.stringify(scene, null, 2));
          return { ok: true, path };
        }),
      );
    },

    async loadScene(shotId) {
      const folder = filmFolder(session);
      if (!folder) return null;
      const id = _safeSceneId(shotId);
      if (!id) return { __sceneError: 'invalid scene id' };
      try {
        const text = await ifThere(readRegular(join(folder, FOLDER, `${id}.json`)));
        return text === undefined ? null : (JSON.parse(text.toString()) as unknown);
      } catch (error) {
        // Taken for a shot without a scene, a damaged file would be replaced by an empty one.
        return { __sceneError: messageOf(error) };
      }
    },
  };
}
