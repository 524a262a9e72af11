import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { answering, messageOf, refuse, type Refusal } from '../../core/answers.ts';
import { forwardSlashes, lastPathPart } from '../../core/fileNames.ts';
import { isSafeRelPath } from '../../core/values.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import { placeOfShot } from '../../project/boardOrder.ts';
import { changeProject } from '../../project/projectFile/index.ts';
import type { LoadedProject, Shot } from '../../project/records.ts';
import type { Arrival, Bought } from '../types.ts';
import { arrivalOf, charge, hadBy, takeBought } from './history.ts';

/**
 * The only way a result that was paid for enters a film: onto the film as it is on disk by then, in turn with
 * everybody else who writes it.
 */

export type PersistResult = { ok: true } | Refusal;

type Change = (project: LoadedProject) => Refusal | void;

const save = (folder: string, change: Change, options?: { only: string }): Promise<PersistResult> =>
  answering<PersistResult>(async () => (await changeProject(folder, change, options)) ?? { ok: true });

/** Changes the film; a change that throws or answers a refusal is not saved. */
export const saveGenPatch = (folder: string, change: Change): Promise<PersistResult> => save(folder, change);

/** Where results are written. Everything else in a film's folder is the user's own. */
const OURS = /^ai-(generated|video)\//;

const versionsOf = ({ versions, videoVersions }: Shot): string[] => [...versions, ...videoVersions].map(({ path }) => path);

/** Deletes results that have left a shot's history, unless anything in the film still names them. */
async function deleteUnused(folder: string, paths: readonly string[], project: LoadedProject): Promise<void> {
  const ours = paths.filter((path) => isSafeRelPath(path) && OURS.test(forwardSlashes(path)));
  if (!ours.length) return;
  const film = JSON.stringify(project);
  for (const path of ours.filter((one) => !film.includes(lastPathPart(one))).map((one) => join(folder, one))) {
    // Where a link leads out of the film, anything may lie under the names that it lists.
    if (!(await isReallyWithin(folder, path).catch(() => false))) continue;
    await rm(path, { force: true }).catch((error: unknown) => console.warn(`[generation] ${messageOf(error)}`));
  }
}

/** What a result may change besides its shot; everything else stays as it is, and is not put into words anew. */
type Accounts = Pick<LoadedProject, 'budget' | 'narrationVoiceId'>;

/** Changes one shot, wherever it is by now; what was made for a shot that is gone stays on disk, for its caller to name. */
export async function patchShot(
  folder: string,
  shotId: string,
  change: (shot: Shot, project: Accounts) => Refusal | void,
): Promise<PersistResult> {
  let film: LoadedProject | undefined;
  let gone: string[] = [];
  const patch = (project: LoadedProject): Refusal | void => {
    const place = placeOfShot(project, shotId);
    if (!place) return refuse('Target shot was deleted.');
    const { layer: { shots }, shot } = place;
    const before = versionsOf(shot);
    const fresh = structuredClone(shot);
    shots.splice(shots.indexOf(shot), 1, fresh);
    const refusal = change(fresh, project);
    const kept = new Set(versionsOf(fresh));
    film = project;
    gone = before.filter((path) => !kept.has(path));
    return refusal;
  };
  const saved = await save(folder, patch, { only: shotId });
  if (saved.ok && film) await deleteUnused(folder, gone, film);
  return saved;
}

export type Attached = { ok: true; arrival: Arrival } | Refusal;

/** Gives a shot what was bought for it. The film has paid also when the shot is gone by then. */
export async function attachBought(
  folder: string,
  shotId: string,
  { relativePath, modelLabel, cost }: { relativePath: string; modelLabel: string; cost: number },
  change: (shot: Shot) => void,
): Promise<Attached> {
  let arrival: Arrival = {};
  const pay = (project: Accounts): void => charge(project, modelLabel, cost);
  const saved = await patchShot(folder, shotId, (shot, project) => {
    const had = hadBy(shot);
    change(shot);
    arrival = arrivalOf(shot, had, relativePath);
    pay(project);
  });
  if (saved.ok) return { ...saved, arrival };
  await saveGenPatch(folder, pay);
  return saved;
}

/** The same for a new still or clip that the film's own words have made. */
export const attachResult = (folder: string, shotId: string, bought: Bought): Promise<Attached> =>
  attachBought(folder, shotId, { relativePath: bought.path, modelLabel: bought.model, cost: bought.cost }, (fresh) => takeBought(fresh, bought));
