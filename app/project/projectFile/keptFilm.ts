import { folderKey } from '../../files/folderKey.ts';
import { boardShots } from '../boardOrder.ts';
import type { LoadedProject } from '../records.ts';
import type { Results } from '../types.ts';
import { isAsSeen, memoryOf, projectPath, stateOf } from './memory.ts';

/** Results that come one after the other find the film in memory; what comes later reads it again. */
const KEPT_MS = 5000;

/** A shot that was changed, and the revision it was changed in. */
export type Step = { rev: string; shotId: string };

type Kept = {
  project: LoadedProject;
  /** How it came from the film that was read to what it is now. */
  steps: Step[];
};

let kept: (Kept & { key: string; timer: NodeJS.Timeout }) | undefined;

function letGo(): void {
  clearTimeout(kept?.timer);
  kept = undefined;
}

async function look(folder: string): Promise<Kept | undefined> {
  if (kept?.key !== folderKey(folder)) return undefined;
  const { project, steps } = kept;
  const isSame = memoryOf(folder).seen?.rev === project._rev && isAsSeen(folder, await stateOf(projectPath(folder)));
  return isSame ? { project, steps } : undefined;
}

/** The film that was saved last, for one change at a time, and never once its file has changed. */
export const keptFilm = {
  keep(folder: string, film: Kept): void {
    letGo();
    kept = { ...film, key: folderKey(folder), timer: setTimeout(letGo, KEPT_MS).unref() };
  },

  async take(folder: string): Promise<Kept | undefined> {
    const film = await look(folder);
    letGo();
    return film;
  },

  /** What has changed in the film since a revision, if it was results alone. */
  async resultsSince(folder: string, rev: string): Promise<Results | null> {
    const film = await look(folder);
    if (!film) return null;
    const { project, steps } = film;
    const first = project._rev === rev ? steps.length : steps.findIndex((step) => step.rev === rev);
    if (first < 0) return null;
    const changed = new Set(steps.slice(first).map(({ shotId }) => shotId));
    const shots = boardShots(project).filter(({ id }) => changed.has(id));
    const { _rev, budget, narrationVoiceId } = project;
    // A damaged film may hold two shots with one id.
    return shots.length === changed.size ? { _rev, budget, narrationVoiceId, shots } : null;
  },
};
