import { messageOf } from '../core/answers.ts';
import { lastPathPart } from '../core/fileNames.ts';
import { isPointless } from '../net/orders.ts';
import type { Job, Jobs } from '../jobs/jobs.ts';
import { boardShots, placeOfShot } from '../project/boardOrder.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Project, Shot } from '../project/records.ts';
import { stoppedBy, type Client } from './runs/client.ts';
import { hasNewMedia } from './shotGen/history.ts';
import type { BatchResults, Bought, GenProgress, Homeless } from './types.ts';

/** Tells how far the piece under way is. */
export type Tell = (step: GenProgress & { error?: string; bought?: Bought; from?: string; to?: string }) => void;

type Piece = { ok: true; relativePath: string; cost: number; effectiveModelKey?: string } & Homeless;
type Asked = { shot: Shot; proj: Project };

export type Batch = {
  jobs: Jobs;
  /** The name of the job that makes a result of this kind for one shot. */
  jobOf(shotId: string): string;
  folder: string;
  /** The film as it was when the batch was asked for. */
  project: Project;
  shotIds: readonly string[];
  /** Makes the result of one shot and puts it there; both are as the film has them now. */
  make(asked: Asked, tell: Tell, job: Job, place: string): Promise<Piece>;
  /** What that costs. */
  priceOf(asked: Asked): number | Promise<number>;
  client: Client;
  log?(line: string): void;
};

/** The order of the board, but the master shot of a moment is made before those that are staged like it. */
export function inBoardOrder(project: Project, shotIds: readonly string[]): string[] {
  const shots = boardShots(project);
  const begins = new Map(shots.map(({ beatId }, index) => [beatId, index] as const).reverse());
  const places = new Map(
    shots.map(({ id, beatId, angle }, index) => [id, beatId && angle?.toUpperCase() === 'MASTER' ? begins.get(beatId)! - 0.5 : index]),
  );
  const placeOf = (id: string): number => places.get(id) ?? places.size;
  return shotIds.toSorted((a, b) => placeOf(a) - placeOf(b));
}

const lastNames = ({ src, srcLast, video, versions, videoVersions }: Shot): string[] =>
  [src, srcLast, video, ...versions.map(({ path }) => path), ...videoVersions.map(({ path }) => path)].map(lastPathPart);

/** The user may have deleted a shot since, and another program that saves the film as it was before takes results out of it again. */
async function nameLost(results: BatchResults, folder: string): Promise<void> {
  const shots = boardShots(await loadProject(folder));
  const ids = new Set(shots.map(({ id }) => id));
  const names = new Set(shots.flatMap(lastNames));
  const lost = new Set(results.success.filter(({ shotId, file }) => !ids.has(shotId) || !names.has(lastPathPart(file))));
  results.success = results.success.filter((made) => !lost.has(made));
  for (const { shotId, code, file } of lost) {
    const error = ids.has(shotId)
      ? `Another program has taken it out of the film. It is at ${file}.`
      : `The shot was deleted meanwhile. What was made for it is at ${file}.`;
    results.failed.push({ shotId, code, error, file });
  }
}

const BUSY = 'Generation is already running for this shot.';

/**
 * Makes results shot after shot. One that fails is listed with its reason, and the others go on. A shot that somebody
 * else has a result made for is passed over: nobody wants to pay for two. The user goes on with the film meanwhile, so
 * each shot is read anew before anything is ordered for it.
 */
export async function runBatch(
  { jobs, jobOf, folder, project, shotIds, make, priceOf, client, log = () => undefined }: Batch,
  running: Job,
): Promise<BatchResults> {
  const { send, objection, purse } = client;
  const job = stoppedBy(running, client.signal);
  const results: BatchResults = { success: [], failed: [], leftOut: [], cancelled: false };
  const asked = new Map(boardShots(project).map((shot) => [shot.id, shot]));
  const wanted = new Set(shotIds);
  const total = wanted.size;
  for (const [index, shotId] of [...wanted].entries()) {
    if (job.isStopping()) break;
    const place = `shot ${index + 1}/${total}`;
    const before = asked.get(shotId);
    if (!before) {
      log(`${place} id=${shotId} NOT-FOUND`);
      results.failed.push({ shotId, error: 'not found' });
      continue;
    }
    const { code } = before;
    const tell: Tell = (step) => send({ ...step, current: index + 1, total, shotId, shotCode: code });
    const fail = (error: string, { relativePath: file, bought }: Partial<Piece> = {}): void => {
      log(`${place} FAIL: ${error}`);
      results.failed.push({ shotId, code, error, ...(file && { file }) });
      tell({ phase: 'error', error, ...(bought && { bought }) });
    };
    try {
      const proj = await loadProject(folder);
      const shot = placeOfShot(proj, shotId)?.shot;
      if (!shot || hasNewMedia(shot, before)) {
        log(`${place} id=${shotId} code=${code} LEFT OUT`);
        results.leftOut.push({ shotId, code });
        continue;
      }
      const refusal = objection?.(shot);
      if (refusal) {
        fail(refusal);
        continue;
      }
      const price = purse ? await priceOf({ shot, proj }) : 0;
      if (purse?.covers(price) === false) {
        results.beyondLimit = code || shotId;
        break;
      }
      log(`${place} id=${shotId} code=${code} START`);
      tell({ phase: 'starting' });
      const made = await jobs.run(jobOf(shotId), BUSY, (own) => {
        const ending: Job = {
          signal: AbortSignal.any([job.signal, own.signal]),
          isStopping: () => job.isStopping() || own.isStopping(),
        };
        const buy = (follow: Tell): Promise<Piece> => make({ shot, proj }, follow, ending, place);
        if (!purse) return buy(tell);
        return purse.pay(price, (onProgress) =>
          buy((step) => {
            onProgress(step);
            tell(step);
          }),
        );
      });
      if (!made.ok) throw new Error(made.error);
      const { relativePath, persistWarning, cost, effectiveModelKey: model } = made;
      if (persistWarning) fail(persistWarning, made);
      else {
        log(`${place} OK ${relativePath}`);
        results.success.push({ shotId, code, file: relativePath, cost, ...(model && { model }) });
      }
    } catch (error) {
      fail(messageOf(error));
      if (isPointless(error)) break;
    }
  }
  results.cancelled = job.isStopping();
  await nameLost(results, folder).catch((error: unknown) => log(`could not look through the film: ${messageOf(error)}`));
  send({ phase: 'done', results });
  return results;
}
