import { someOf } from '../../core/count.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { LoadedProject } from '../../project/records.ts';
import { shotNames } from '../../project/shotNames.ts';
import { UNMATCHED } from '../shotGen/history.ts';
import type { Arrival, BatchResults } from '../types.ts';

/** What a run has not put into its film, as whoever ordered it is told. */

export type Failure = {
  shot: string;
  error: string;
  /** What was made and is on no shot. */
  file?: string;
};

export const NO_SHOT = 'shot no longer exists in the project';

export type Troubles = {
  failures: Failure[];
  /** Shots that somebody gave a picture or a clip of their own meanwhile. */
  skipped: number;
};

/** Its drive may have gone by the end of a run: what was paid for is told of all the same. */
const filmLeft = (folder: string): Promise<LoadedProject | undefined> => loadProject(folder).catch(() => undefined);

/** The results of a run, each under the name by which tools find its shot. */
export async function namedForTools(folder: string, results: BatchResults): Promise<BatchResults> {
  const film = await filmLeft(folder);
  if (!film) return results;
  const nameOf = shotNames(film);
  const named = <One extends { shotId: string; code?: string }>(one: One): One & { code: string } => ({
    ...one,
    code: nameOf({ id: one.shotId, code: one.code ?? '' }).code,
  });
  return { ...results, success: results.success.map(named), failed: results.failed.map(named), leftOut: results.leftOut.map(named) };
}

/** What is to be known of results that are in the film, but not as their orderer may think. */
export function arrivalNotes(success: BatchResults['success']): string[] {
  const told = (isMeant: (made: Arrival) => unknown, words: string): string[] => {
    const codes = success.filter(isMeant).map(({ code, shotId }) => code || shotId);
    return codes.length ? [`${someOf(codes)}: ${words}`] : [];
  };
  const gone = (what: 'clip' | 'last frame'): string[] =>
    told(({ letGo }) => letGo?.includes(what), `the ${what} belonged to the old picture, so the shot has let go of it. It is kept as a version.`);
  return [
    ...told(({ isVersion }) => isVersion, 'something else was chosen for the shot meanwhile, so the new result only joined its versions.'),
    ...gone('clip'),
    ...gone('last frame'),
    ...told((made) => made.isUnmatched, UNMATCHED),
  ];
}

export async function troublesOf(folder: string, { failed, leftOut }: Pick<BatchResults, 'failed' | 'leftOut'>): Promise<Troubles> {
  const film = leftOut.length ? await filmLeft(folder) : undefined;
  const there = film && new Set(boardShots(film).map(({ id }) => id));
  const deleted = leftOut.filter(({ shotId }) => there?.has(shotId) === false);
  return {
    failures: [
      ...deleted.map(({ shotId }) => ({ shot: shotId, error: NO_SHOT })),
      ...failed.map(({ code, shotId, error, file }) => ({ shot: code || shotId, error, ...(file && { file }) })),
    ],
    skipped: leftOut.length - deleted.length,
  };
}
