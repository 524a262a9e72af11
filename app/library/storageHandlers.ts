/*
 * Tells and changes where new films and 3D models are kept. Both setters run through choose, which
 * creates the folder, lets the caller prepare it and stores the setting last, so a step that
 * throws leaves the earlier choice in force. The folders reported as in use may differ from the
 * stored choice, since a drive that does not answer is replaced by the usual folder.
 */
import { mkdir } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, refuse } from '../core/answers.ts';
import { textOrEmpty } from '../core/values.ts';
import { copyTree } from '../files/copyTree.ts';
import { isFolder } from '../files/exists.ts';
import { folderKey } from '../files/folderKey.ts';
import type { Studio } from '../studio.ts';
import type { StorageChoice } from '../project/types.ts';
import { get3DLibDir, getDefaultProjectDir, usual3DLibDir, usualProjectDir } from './storageFolders.ts';

type StorageMember = 'getStoragePaths' | 'pickStorageFolder' | 'setDefaultProjectDir' | 'setLib3DDir';

export function storageHandlers(studio: Studio): Handlers<StorageMember> {
  const { database, platform, userData } = studio;

  const choose = (
    key: 'defaultProjectDir' | 'lib3DDir',
    path: string,
    prepare: () => Promise<void> = async () => undefined,
  ): Promise<StorageChoice> =>
    answering<StorageChoice>(async () => {
      // Without a path the choice is cleared. No folder is created and prepare does not run, so no
      // models are copied back.
      if (!path) {
        database.setSetting(key, '');
        return { ok: true, reset: true };
      }
      // Anything else would be another folder after the next start.
      if (!isAbsolute(path)) return refuse('Please enter the full path of the folder.');
      // An existing folder is fine here, as recursive makes mkdir accept it.
      await mkdir(path, { recursive: true });
      await prepare();
      database.setSetting(key, path);
      return { ok: true, path };
    });

  return {
    getStoragePaths: async () => ({
      defaultProjectDir: await getDefaultProjectDir(studio),
      defaultProjectDirDefault: usualProjectDir(studio),
      lib3DDir: await get3DLibDir(studio),
      lib3DDirDefault: usual3DLibDir(studio),
      userData,
    }),

    pickStorageFolder: (current) =>
      platform.dialogs.openFolder({ title: 'Choose folder', startIn: current || platform.folders.documents }),

    setDefaultProjectDir: (path) => choose('defaultProjectDir', textOrEmpty(path)),

    setLib3DDir: (path, migrate) =>
      choose('lib3DDir', textOrEmpty(path), async () => {
        // This must be asked before choose stores the new path; afterwards it would name the new
        // folder, and nothing would be copied.
        const models = await get3DLibDir(studio);
        const isNew = (folder: string): boolean => folderKey(folder) === folderKey(path);
        // The new folder may lie in the old one; the copy must not copy itself.
        if (migrate && !isNew(models) && (await isFolder(models))) await copyTree(models, path, isNew);
      }),
  };
}
