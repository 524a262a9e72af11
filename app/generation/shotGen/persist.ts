import { answering, refuse, type Refusal } from '../../core/answers.ts';
import { shotPlaces } from '../../project/boardOrder.ts';
import { changeProject } from '../../project/projectFile/index.ts';
import type { LoadedProject, Shot } from '../../project/records.ts';

/**
 * The only way a result that was paid for enters a film: onto the film as it is on disk by then, in turn with
 * everybody else who writes it.
 */

export type PersistResult = { ok: true } | Refusal;

/** Changes the film; a change that throws or answers a refusal is not saved. */
export const saveGenPatch = (folder: string, change: (project: LoadedProject) => Refusal | void): Promise<PersistResult> =>
  answering<PersistResult>(async () => (await changeProject(folder, change)) ?? { ok: true });

/** Changes one shot, wherever it is by now; what was made for a shot that is gone stays on disk, for its caller to name. */
export const patchShot = (
  folder: string,
  shotId: string,
  change: (shot: Shot, project: LoadedProject) => void,
): Promise<PersistResult> =>
  saveGenPatch(folder, (project) => {
    const place = shotPlaces(project).find(({ shot }) => shot.id === shotId);
    if (!place) return refuse('Target shot was deleted.');
    change(place.shot, project);
  });
