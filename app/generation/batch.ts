import { messageOf } from '../core/answers.ts';
import { lastPathPart } from '../core/fileNames.ts';
import { isNoCredit } from '../net/orders.ts';
import type { Job, Jobs } from '../jobs/jobs.ts';
import { boardShots } from '../project/boardOrder.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Project, Shot } from '../project/records.ts';
import type { BatchProgress, BatchResults, GenProgress } from './types.ts';

/** Tells how far the piece under way is. */
export type Tell = (step: GenProgress & { error?: string; from?: string; to?: string }) => void;

type Piece = { ok: true; relativePath: string; persistWarning?: string };

type Batch = {
  jobs: Jobs;
  /** The name of the job that makes a result of this kind for one shot. */
  jobOf(shotId: string): string;
  folder: string;
  project: Project;
  shotIds: readonly string[];
  /** Makes the result of one shot and puts it there. */
  make(shot: Shot, tell: Tell, signal: AbortSignal, place: string): Promise<Piece>;
  send(progress: BatchProgress): void;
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

/** Another program that saves the film as it was before takes results out of it again. */
async function nameLost(results: BatchResults, folder: string): Promise<void> {
  const film = JSON.stringify(await loadProject(folder));
  const lost = results.success.filter(({ file }) => !film.includes(lastPathPart(file)));
  results.success = results.success.filter((made) => !lost.includes(made));
  results.failed.push(
    ...lost.map(({ shotId, code, file }) => ({ shotId, code, error: `Another program has taken it out of the film. It is at ${file}.` })),
  );
}

const BUSY = 'Generation is already running for this shot.';

/**
 * Makes results shot after shot. One that fails is listed with its reason, and the others go on. A shot that somebody
 * else has a result made for is passed over: nobody wants to pay for two.
 */
export async function runBatch(
  { jobs, jobOf, folder, project, shotIds, make, send, log = () => undefined }: Batch,
  job: Job,
): Promise<BatchResults> {
  const results: BatchResults = { success: [], failed: [], cancelled: false };
  const shots = new Map(boardShots(project).map((shot) => [shot.id, shot]));
  const wanted = new Set(shotIds);
  const total = wanted.size;
  for (const [index, shotId] of [...wanted].entries()) {
    if (job.isStopping()) break;
    const place = `shot ${index + 1}/${total}`;
    const shot = shots.get(shotId);
    if (!shot) {
      log(`${place} id=${shotId} NOT-FOUND`);
      results.failed.push({ shotId, error: 'not found' });
      continue;
    }
    const { code } = shot;
    const tell: Tell = (step) => send({ current: index + 1, total, shotId, shotCode: code, ...step });
    const fail = (error: string): void => {
      log(`${place} FAIL: ${error}`);
      results.failed.push({ shotId, code, error });
      tell({ phase: 'error', error });
    };
    log(`${place} id=${shotId} code=${code} START`);
    tell({ phase: 'starting' });
    try {
      const made = await jobs.run(jobOf(shotId), BUSY, ({ signal }) => make(shot, tell, AbortSignal.any([job.signal, signal]), place));
      if (!made.ok) throw new Error(made.error);
      const { relativePath, persistWarning } = made;
      if (persistWarning) fail(persistWarning);
      else {
        log(`${place} OK ${relativePath}`);
        results.success.push({ shotId, code, file: relativePath });
      }
    } catch (error) {
      fail(messageOf(error));
      if (isNoCredit(error)) break;
    }
  }
  results.cancelled = job.isStopping();
  await nameLost(results, folder).catch((error: unknown) => log(`could not look through the film: ${messageOf(error)}`));
  send({ phase: 'done', results });
  return results;
}
