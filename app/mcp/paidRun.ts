import { z } from 'zod';
import { labelOf } from '../edits/reading.ts';
import type { Client } from '../generation/runs/client.ts';
import { boughtForGone } from '../generation/runs/homeless.ts';
import { arrivalNotes, namedForTools, troublesOf } from '../generation/runs/troubles.ts';
import type { BatchAnswer, BatchResults, Shown } from '../generation/types.ts';
import type { Film } from '../project/films.ts';
import type { Shot } from '../project/records.ts';
import { projectStatusIfReadable } from './projectStatus.ts';
import { standOf, type PaidKind } from './spending.ts';
import type { FilmCall } from './tool.ts';

/** What all tools share that have something made for many shots. */

export const confirmSchema = z.boolean().optional().describe('true = actually generate and spend. Omit/false = dry-run plan only.');

export const NOTHING_TO_DO = Object.freeze({ generated: 0, note: 'Nothing to do — no shots match this scope.' });

/** The shots that an agent was last told it could order, as they were then. */
const planned = new WeakMap<Film, ReadonlyMap<string, Shown>>();
/** What agents have put into shots themselves since then, by the film's folder: long work holds the film for itself. */
const ownDoings = new Map<string, Set<string>>();

export function keepPlan({ film }: FilmCall, shots: readonly Shown[]): void {
  planned.set(film, new Map(shots.map((shown) => [shown.id, shown])));
  ownDoings.delete(film.folder);
}

/** What an agent has put into a shot itself is no surprise to it, and no reason to leave the shot out of its next order. */
export function tellOwnDoing({ folder }: Film, shotId: string): void {
  const shotIds = ownDoings.get(folder) ?? new Set();
  ownDoings.set(folder, shotIds.add(shotId));
}

/**
 * Whoever agrees to a plan does so later, and orders later still what a run has not come to: what the shots were given
 * meanwhile is neither bought again nor replaced.
 */
export async function runAsPlanned(
  call: FilmCall,
  shots: readonly Shown[],
  run: (shots: Shown[], client: Client) => Promise<BatchAnswer>,
): Promise<BatchAnswer> {
  const { film, purse, stopped } = call;
  const plan = new Map(planned.get(film));
  for (const id of ownDoings.get(film.folder) ?? []) plan.delete(id);
  ownDoings.delete(film.folder);
  const wanted = shots.map((shown) => plan.get(shown.id) ?? shown);
  const ran = await run(wanted, {
    signal: stopped,
    purse,
    send(progress) {
      if ('shotId' in progress && progress.bought) boughtForGone.tell({ folder: film.folder, shotId: progress.shotId, bought: progress.bought });
    },
  });
  for (const shown of wanted) plan.set(shown.id, shown);
  if (ran.ok) for (const id of treatedIn(ran.results)) plan.delete(id);
  planned.set(film, plan);
  return ran;
}

const treatedIn = ({ success, failed, leftOut }: BatchResults): Set<string> => new Set([...success, ...failed, ...leftOut].map(({ shotId }) => shotId));

type Ran = {
  kind: PaidKind;
  shots: readonly Shot[];
  results: BatchResults;
  /** What the plan has told besides. */
  extras?: object;
};

/** Who has stopped a run. An agent that orders the rest of what its user has stopped would spend against their will. */
export const stopperOf = ({ stopped }: Pick<FilmCall, 'stopped'>): string =>
  stopped.aborted ? 'Cancelled by the client' : 'Stopped by the user in ZEMRO (ask them before you order the rest)';

/** Why a run ended before its last shot. */
export function endOf(call: FilmCall, { kind, shots, results }: Ran): object {
  const { beyondLimit, endedBy } = results;
  const treated = treatedIn(results);
  const rest = shots.filter(({ id }) => !treated.has(id));
  const [next] = rest;
  if (!next) return {};
  const left = `${rest.length} shot(s) NOT generated.`;
  // The same call would order what it has made as well.
  const leftToOrder = rest.map(({ id }) => id);
  if (!beyondLimit) {
    const why = endedBy === undefined ? stopperOf(call) : `Ended (${endedBy})`;
    return { stopped: `${why} before ${labelOf(next)}. ${left} Left to order: ${leftToOrder.join(', ')}.` };
  }
  return {
    stoppedAtSpendCap:
      `STOPPED at shot ${beyondLimit} — the session spend cap (${call.purse.limit}) would have been crossed. ${kind === 'image' ? `${left} ` : ''}` +
      'Raise ZEMRO_MCP_SPEND_CAP and re-run to continue.',
    leftToOrder,
  };
}

/** A run as its agent is told of it. */
export async function toldOf(call: FilmCall, ran: Ran): Promise<object> {
  const { film: { folder }, purse } = call;
  const results = await namedForTools(folder, ran.results);
  const { success } = results;
  const notes = arrivalNotes(success);
  const { failures, skipped } = await troublesOf(folder, results);
  return {
    generated: success.length,
    failed: failures.length,
    done: success.map(({ code, file, model }) => ({ shot: code, file, ...(model && { model }) })),
    failures: failures.map((one) => (one.file ? { ...one, error: `generated but NOT attached to the shot: ${one.error}` } : one)),
    ...(skipped && { skipped, skippedMeanwhile: 'Somebody gave these shots a picture or a clip of their own meanwhile. Ask the user before you replace it.' }),
    ...(notes.length && { notes }),
    ...ran.extras,
    ...standOf(purse),
    ...endOf(call, ran),
    project: await projectStatusIfReadable(folder),
  };
}
