import { mkdir } from 'node:fs/promises';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, CANCELLED, refuse } from '../../core/answers.ts';
import { get3DLibDir } from '../../library/storageFolders.ts';
import type { Studio } from '../../studio.ts';
import { MODEL_EXTS } from '../../core/mediaExtensions.ts';
import type { ImportedModels, ImportedPack, SavedModelThumb } from '../types.ts';
import { importModels, listModels, removeModel, saveModelThumb } from './library.ts';
import { importPack } from './packs.ts';

type ModelMember = 'list3DLib' | 'import3DLib' | 'importPack3D' | 'remove3DLib' | 'save3DThumb';

const MODELS = { name: '3D Models', extensions: MODEL_EXTS };

export function modelHandlers(studio: Studio): Handlers<ModelMember> {
  const { dialogs } = studio.platform;

  async function library(): Promise<string> {
    const folder = await get3DLibDir(studio);
    await mkdir(folder, { recursive: true });
    return folder;
  }

  return {
    async list3DLib() {
      try {
        return await listModels(await library());
      } catch (error) {
        console.warn('[3d-library]', error);
        return [];
      }
    },

    import3DLib: () =>
      answering<ImportedModels>(async () => {
        const title = 'GLB/GLTF Modelle importieren (Multi-Select)';
        const sources = await dialogs.openFiles({ title, kinds: [MODELS], several: true });
        return sources.length ? importModels(await library(), sources) : refuse(CANCELLED);
      }),

    importPack3D: () =>
      answering<ImportedPack>(async () => {
        const pack = await dialogs.openFolder({ title: 'Select model-pack folder (all .glb/.gltf recursively)' });
        return pack ? importPack(await library(), pack) : refuse(CANCELLED);
      }),

    remove3DLib: (name) => answering(async () => removeModel(await library(), name)),

    save3DThumb: (name, dataUrl) => answering<SavedModelThumb>(async () => saveModelThumb(await library(), name, dataUrl)),
  };
}
