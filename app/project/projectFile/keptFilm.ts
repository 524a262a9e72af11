import { folderKey } from '../../files/folderKey.ts';
import type { LoadedProject } from '../records.ts';
import { isAsSeen, memoryOf, projectPath, stateOf } from './memory.ts';

/** Results that come one after the other find the film in memory; what comes later reads it again. */
const KEPT_MS = 5000;

let kept: { key: string; project: LoadedProject; timer: NodeJS.Timeout } | undefined;

function letGo(): void {
  clearTimeout(kept?.timer);
  kept = undefined;
}

/** The film that was saved last, for one change at a time, and never once its file has changed. */
export const keptFilm = {
  keep(folder: string, project: LoadedProject): void {
    letGo();
    kept = { key: folderKey(folder), project, timer: setTimeout(letGo, KEPT_MS).unref() };
  },

  async take(folder: string): Promise<LoadedProject | undefined> {
    if (kept?.key !== folderKey(folder)) return undefined;
    const { project } = kept;
    letGo();
    const isSame = memoryOf(folder).seen?.rev === project._rev && isAsSeen(folder, await stateOf(projectPath(folder)));
    return isSame ? project : undefined;
  },
};
