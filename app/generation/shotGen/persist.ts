import { messageOf, refuse, type Refusal } from '../../core/answers.ts';
import { findShotById } from '../../project/boardOrder.ts';
import { changeProject } from '../../project/projectFile/index.ts';
import type { LoadedProject, Shot } from '../../project/records.ts';

/**
 * The only way a result that was paid for enters a film: onto the film as it is on disk by then, in turn with
 * everybody else who writes it.
 */

export type PersistResult = { ok: true } | Refusal;

/** Changes the film; a change that throws refuses, and nothing is saved. */
export async function saveGenPatch(folder: string, change: (project: LoadedProject) => void): Promise<PersistResult> {
  try {
    await changeProject(folder, change);
    return { ok: true };
  } catch (error) {
    return refuse(messageOf(error));
  }
}

/** Changes one shot, wherever it is by now; what was made for a shot that is gone stays on disk for its caller to name. */
export const patchShot = (
  folder: string,
  shotId: string,
  change: (shot: Shot, project: LoadedProject) => void,
): Promise<PersistResult> =>
  saveGenPatch(folder, (project) => {
    const shot = findShotById(project, shotId);
    if (!shot) throw new Error('Target shot was deleted.');
    change(shot, project);
  });
