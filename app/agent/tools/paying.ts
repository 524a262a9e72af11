import { asText, startOf, type Dict } from '../../core/values.ts';
import { namesIn } from '../../edits/reading.ts';
import { noFilm } from '../../edits/views/index.ts';
import { namingNone, type PaidScope } from '../../film/shots/paidWork.ts';
import type { Client } from '../../generation/runs/client.ts';
import { namedForTools, NO_SHOT, troublesOf, type Failure } from '../../generation/runs/troubles.ts';
import type { BatchAnswer, BatchProgress, BatchResults, Shown } from '../../generation/types.ts';
import type { Job } from '../../jobs/jobs.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Film } from '../../project/films.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { LoadedProject, Shot } from '../../project/records.ts';
import { refuseNamesakes, shotNames } from '../../project/shotNames.ts';
import { isSameFolder, openFilm } from '../../session.ts';
import type { Studio } from '../../studio.ts';
import type { ToolResult, Turn } from '../types.ts';
import { lookAgain } from './changing.ts';
import type { PaidTool } from './tool.ts';

/** What all tools share that have something made for money. */

type Prepared = Awaited<ReturnType<PaidTool>>;
export const answer = (result: ToolResult): Prepared => ({ answer: result });

/** A tool that needs a film to prepare anything, and to know for which of its shots. */
export const inFilm =
  (prepare: (input: Dict, proj: LoadedProject, turn: Turn, studio: Studio) => Promise<Prepared>): PaidTool =>
  async (input, turn, studio) => {
    const { folder, proj } = turn.ctx;
    if (!proj || !folder) return answer(noFilm(turn.ctx));
    const unclear = refuseNamesakes(proj, namesIn(input, 'shots'));
    return unclear ? answer({ error: unclear }) : prepare(input, proj, turn, studio);
  };

export type Wanted = { scope: PaidScope; codes: string[] };

/** Whoever names shots means those, whatever else is said. */
export function wantedShots(input: Dict): Wanted {
  const codes = namesIn(input, 'shots');
  return { codes, scope: codes.length ? 'shots' : input.scope === 'all' ? 'all' : 'missing' };
}

/**
 * Runs confirmed work on the film of its turn. Whoever leaves the film waits until the last of it is written; what comes
 * later in the turn sees the film as it is then.
 */
export async function onFilm(turn: Turn, { session }: Studio, work: (film: Film, job: Job) => Promise<ToolResult>): Promise<ToolResult> {
  const open = openFilm(session);
  if (!open.ok || !isSameFolder(open.film.folder, turn.ctx.folder)) return { skipped: true, note: 'project closed' };
  const { film } = open;
  return film.jobs.runBeside(async (job) => {
    const result = await work(film, job);
    await lookAgain(turn);
    return result;
  });
}

/** What was made, and for which shots: the journal tells them to later turns. */
export const madeTold = ({ success }: Pick<Made, 'success'>): { generated: number; generatedShots?: string[] } => ({
  generated: success.length,
  ...(success.length && { generatedShots: success.map(({ code }) => code) }),
});

/** Whoever names shots and isn't told which of them were left out takes them for done. */
export function notOrderedTold(proj: LoadedProject, codes: readonly string[], shots: readonly Pick<Shot, 'id'>[], why: string): string {
  const without = namingNone(proj, codes, shots);
  return without.length ? `Nothing was ordered for ${firstOf(without)}: ${why}.` : '';
}

/** What a run comes to. One that has made nothing says so in a word, since the journal and later turns go by that. */
export function outcome(made: number, failures: readonly { error?: unknown }[], told: ToolResult): ToolResult {
  if (made) return told;
  const [first] = failures;
  return first ? { ...told, error: `None of it succeeded: ${asText(first.error)}` } : { ...told, skipped: true };
}

/** Why there is nothing to order. */
export const nothing = (told: ToolResult): Prepared => answer({ generated: 0, skipped: true, ...told });

const LISTED = 12;

/** The first failures in short, and how many there are. */
export const failuresTold = (failures: readonly Failure[], length = 300): { failed: number; failures?: Failure[] } => ({
  failed: failures.length,
  ...(failures.length && {
    failures: failures.slice(0, LISTED).map((one) => ({ ...one, error: startOf(one.error || 'unknown error', length) })),
  }),
});

export const firstOf = (codes: readonly string[]): string => codes.slice(0, LISTED).join(', ');

export const STOPPED = 'stopped by user partway through.';

/** How to go on where a service has not answered: it may have taken the order, and a second one is paid for as well. */
export const AFTER_SILENCE =
  'A network, time-out or server error (5xx): where it names a job, or says that the order may have arrived or be billed, the first order may be paid for ' +
  'already, so tell the user that another one may cost twice, and order again only when they agree; else order it once more.';

export type Made = Pick<BatchResults, 'success'> & {
  failures: Failure[];
  /** Shots that had what was to be made for them before anything was begun. */
  needless: Shot[];
  /** These, and shots that somebody gave a picture or a clip of their own meanwhile. */
  skipped: number;
  cost: number;
  /** By whoever saw it run, here or on the board. */
  isStopped: boolean;
  /** Shots whose turn never came, since all others would have ended like the last. */
  notBegun: number;
  endedBy?: string;
};

const treatedIn = ({ success, failed, leftOut }: BatchResults): number => success.length + failed.length + leftOut.length;

type Wish = Pick<Client, 'objection'> & {
  turn: Turn;
  /** As the user saw them when agreeing. */
  shots: readonly Shown[];
  /** Whether a shot has got since the click what is to be made for it. */
  hasIt?(shot: Shot): boolean;
  /** Shows the board how far the work is. */
  show(progress: BatchProgress): void;
  run(shots: Shown[], client: Client): Promise<BatchAnswer>;
};

/** Has results made for shots as the board does, and tells the panel of each. */
export async function makeForShots(
  { folder }: Film,
  { turn, shots, hasIt = () => false, show, run, objection }: Wish,
): Promise<Made | { error: string }> {
  const there = new Map(boardShots(await loadProject(folder)).map((shot) => [shot.id, shot]));
  const gone = shots.filter(({ id }) => !there.has(id));
  // The film as it was when they were named.
  const before = turn.ctx.proj ?? { acts: [] };
  const nameOf = shotNames(before);
  const names = new Map(boardShots(before).map((shot) => [shot.id, nameOf(shot).code]));
  const needless = shots.flatMap(({ id }) => there.get(id) ?? []).filter(hasIt);
  const wanted = shots.filter(({ id }) => there.has(id) && !needless.some((shot) => shot.id === id));
  const total = gone.length + wanted.length;
  const tell = (done: number): void => turn.emit({ type: 'progress', done, total });
  const client: Client = {
    signal: turn.signal,
    objection,
    send(progress) {
      show(progress);
      if ('results' in progress) tell(gone.length + treatedIn(progress.results));
      else if (progress.phase === 'starting') tell(gone.length + (progress.current ?? 1) - 1);
    },
  };
  const failures: Failure[] = gone.map(({ id }) => ({ shot: names.get(id) ?? id, error: NO_SHOT }));
  if (!wanted.length) return { success: [], failures, needless, skipped: needless.length, cost: 0, isStopped: turn.signal.aborted, notBegun: 0 };
  const ran = await run(wanted, client);
  if (!ran.ok) return { error: ran.error };
  const results = await namedForTools(folder, ran.results);
  const { success, cancelled, endedBy } = results;
  const troubles = await troublesOf(folder, results);
  return {
    success,
    failures: [...failures, ...troubles.failures],
    needless,
    skipped: needless.length + troubles.skipped,
    cost: success.reduce((sum, { cost }) => sum + cost, 0),
    isStopped: cancelled,
    notBegun: cancelled ? 0 : wanted.length - treatedIn(results),
    endedBy,
  };
}

export const notBegunTold = ({ notBegun, endedBy }: Made): string =>
  notBegun ? `${notBegun} further shot(s) were not begun: ${endedBy ?? 'the run has ended'}` : '';
