import type { Dict } from '../core/values.ts';
import { turns } from '../core/turns.ts';
import { folderKey } from '../files/folderKey.ts';
import { createJobs, type Job } from '../jobs/jobs.ts';
import { isRefused, type Film, type Films } from '../project/films.ts';
import { isReplaced, openFilm, openIn } from '../project/projectFile/index.ts';
import { ANOTHER_FILM, isOtherFilm } from '../project/unsaved.ts';
import type { Machine } from '../studio.ts';
import { fail, resultOf, type ToolResult } from './answers.ts';
import { capFrom, createPurse } from './spending.ts';
import type { Call, FilmCall, Tool } from './tool.ts';

/** What all outside agents share as long as this process runs: one film, one purse, and one queue. */
export type Session = {
  /** Runs a tool in its turn. `gone` fires when its client hangs up. */
  run(tool: Tool, args: Dict, asked: { id: string | number; gone: AbortSignal }): Promise<ToolResult>;
  /** Stops the call with this number, unless two clients have one: each of them counts from 0. */
  cancel(id: unknown): void;
  /**
   * Ends all calls, the waiting ones too, and lets go of the film. What was spent stays counted. `patiently` lets the one
   * that runs come to its end as if its client had hung up.
   */
  leave(options?: { patiently: boolean }): Promise<void>;
};

type Surroundings = {
  films: Films;
  /** Asked for each call anew, since keys and settings change meanwhile. */
  machine(call: { needsKeys: boolean }): Promise<Machine>;
  cap?: number;
};

/** Whoever gave up on a call for money asks again, mostly at once. */
const KEPT_MS = 10 * 60_000;

const NO_FILM = 'No project open. Call zemro_open_project or zemro_create_project first.';

export function createSession({ films, machine, cap = capFrom(process.env.ZEMRO_MCP_SPEND_CAP) }: Surroundings): Session {
  const purse = createPurse(cap);
  const inTurn = turns();
  /** For what needs no film, or changes it: such a call must not wait for its own end. */
  const jobs = createJobs();
  const calls = new Set<{ id: string | number; stop(): void }>();
  let film: Film | undefined;
  let filmId: string | undefined;
  /** Answers to calls that were paid for, and whose clients had gone by then. */
  const unheard = new Map<string, { answer: ToolResult; until: number }>();

  const nameOf = ({ name, needsFilm }: Tool, args: Dict): string =>
    JSON.stringify([name, Object.entries(args).sort(([one], [other]) => (one < other ? -1 : 1)), needsFilm && film && folderKey(film.folder)]);

  /** What the same call has bought for a client that never heard of it; it is told once. */
  function unheardBy(name: string): ToolResult | undefined {
    const kept = unheard.get(name);
    unheard.delete(name);
    return kept && kept.until > Date.now() ? kept.answer : undefined;
  }

  const open: Call['open'] = async (folder, options) => {
    // Its folder may have been renamed since, and another film lie there.
    if (film && folderKey(film.folder) === folderKey(folder) && (await isReplaced(folder))) {
      const gone = film;
      film = undefined;
      await films.letGo(gone);
    }
    const next = await films.hold(folder, options);
    if (isRefused(next)) return next;
    try {
      // Agents name shots by ids they have read, so all must be in the file. A film that can't be read takes no other's place.
      ({ id: filmId } = await openFilm(next.folder));
    } catch (error) {
      await films.letGo(next);
      throw error;
    }
    const before = film;
    // However its path is spelled it is one film, and what is under way there goes on.
    const isOpen = before && folderKey(before.folder) === folderKey(next.folder);
    if (!isOpen) film = next;
    const left = isOpen ? next : before;
    if (left) await films.letGo(left);
    return undefined;
  };

  async function begin({ needsFilm, needsKeys, run }: Tool, args: Dict, stopped: AbortSignal): Promise<ToolResult> {
    const held = film;
    if (needsFilm && !held) return fail(NO_FILM);
    // The window may have opened another one that lies in its folder by now.
    if (needsFilm && held && isOtherFilm({ id: filmId }, { id: openIn(held.folder) })) return fail(ANOTHER_FILM);
    const work = async ({ signal }: Job): Promise<object> => {
      const ending = AbortSignal.any([stopped, signal]);
      const call: Call = {
        signal,
        stopped: ending,
        isStopping: () => ending.aborted,
        machine: await machine({ needsKeys }),
        purse,
        film: held,
        open,
      };
      return run(args, call as FilmCall);
    };
    return resultOf(await (needsFilm && held ? held.jobs : jobs).runBeside(work));
  }

  return {
    async run(tool, args, { id, gone }) {
      const stopping = new AbortController();
      const call = { id, stop: () => stopping.abort() };
      calls.add(call);
      const stopped = AbortSignal.any([stopping.signal, gone]);
      try {
        return await inTurn('', async () => {
          if (stopped.aborted) throw new Error('Request cancelled before execution.');
          const name = nameOf(tool, args);
          const known = unheardBy(name);
          if (known) return known;
          const { spent } = purse;
          const answer = await begin(tool, args, stopped).catch(fail);
          if (stopped.aborted && purse.spent > spent) unheard.set(name, { answer, until: Date.now() + KEPT_MS });
          return answer;
        });
      } catch (error) {
        return fail(error);
      } finally {
        calls.delete(call);
      }
    },

    cancel(id) {
      const [call, another] = [...calls].filter((waiting) => waiting.id === id);
      if (!another) call?.stop();
    },

    async leave({ patiently } = { patiently: false }) {
      for (const { stop } of calls) stop();
      const letGo = async (): Promise<void> => {
        // One of them may be opening a film.
        await jobs.leave();
        const left = film;
        film = undefined;
        if (left) await films.letGo(left);
      };
      // Whoever comes next may have opened a film by the time that the last call has ended.
      await (patiently ? inTurn('', letGo) : letGo());
    },
  };
}
