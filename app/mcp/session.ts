import { messageOf, type Refusal } from '../core/answers.ts';
import type { Dict } from '../core/values.ts';
import { turns } from '../core/turns.ts';
import { folderKey } from '../files/folderKey.ts';
import { createJobs, type Job } from '../jobs/jobs.ts';
import { isRefused, type Film, type Films } from '../project/films.ts';
import { getDisplayInfo, isReplaced, openFilm, openIn } from '../project/projectFile/index.ts';
import { ANOTHER_FILM, isOtherFilm } from '../project/unsaved.ts';
import type { Machine } from '../studio.ts';
import { fail, recordOf, resultOf, tellingToo, toldBefore, type ToolResult } from './answers.ts';
import { capFrom, createPurse } from './spending.ts';
import type { Call, FilmCall, Tool } from './tool.ts';

/** What all outside agents share as long as this process runs: one film, one purse, and one queue. */
export type Session = {
  /** Runs a tool in its turn. `gone` fires when its client hangs up. */
  run(tool: Tool, args: Dict, asked: { id: string | number; gone: AbortSignal }): Promise<ToolResult>;
  /**
   * Stops the call with this number, unless two clients have one: each of them counts from 0. What these buy is kept for
   * whoever asks again.
   */
  cancel(id: unknown): void;
  /**
   * Ends all calls, the waiting ones too, and lets go of the film. What was spent stays counted. `patiently` lets the one
   * that runs come to its end as if its client had hung up; what costs nothing ends at once.
   */
  leave(options?: { patiently: boolean }): Promise<void>;
};

type Surroundings = {
  films: Films;
  /** Asked for each call anew, since keys and settings change meanwhile. */
  machine(call: { needsKeys: boolean }): Promise<Machine>;
  cap?: number;
};

type Asked = {
  id: string | number;
  stopped: AbortSignal;
  stop(): void;
  /** Its client or another one has given up a call of its number. */
  mayBeUnheard: boolean;
};

/** Work that goes on without its client. It holds the film for itself, so that agents may open another one meanwhile. */
type Lasting = { film: Film; shows?: string; answer: Promise<ToolResult>; until: number };

/** Whoever gave up on a call asks again, mostly at once. */
const KEPT_MS = 10 * 60_000;

/** A client may give up on a call while its answer is on the way. */
const ON_ITS_WAY_MS = 1000;

const NEVER_BEGUN = 'Request cancelled before execution.';
const GOES_ON = 'This call was given up, and its work goes on. The same call again gets its answer.';
const NO_FILM = 'No project open. Call zemro_open_project or zemro_create_project first.';

const isHeard = ({ stopped, mayBeUnheard }: Asked): boolean => !stopped.aborted && !mayBeUnheard;

export function createSession({ films, machine, cap = capFrom(process.env.ZEMRO_MCP_SPEND_CAP) }: Surroundings): Session {
  const purse = createPurse(cap);
  const inTurn = turns();
  /** For what needs no film, or changes it: such a call must not wait for its own end. */
  const jobs = createJobs();
  const calls = new Set<Asked>();
  let film: Film | undefined;
  let filmId: string | undefined;
  /** Answers to calls that were paid for, and whose clients had gone by then. */
  const unheard = new Map<string, { answer: ToolResult; until: number }>();
  /** By the numbers of their calls, the answers of that kind that were given last. */
  const given = new Map<unknown, { at: number; keep(): void }>();
  const lasting = new Map<string, Lasting>();

  /** The same for all calls that want the same: whoever asks again may leave out what was empty, or send it. */
  function nameOf({ name, needsFilm, asOne = (all) => all }: Tool, args: Dict): string {
    const wanted = Object.entries(asOne(args)).filter(([, value]) => value !== undefined && value !== '');
    return JSON.stringify([name, wanted.sort(([one], [other]) => (one < other ? -1 : 1)), needsFilm && film && folderKey(film.folder)]);
  }

  /** What the same call has bought for a client that never heard of it. */
  function unheardBy(name: string): ToolResult | undefined {
    const kept = unheard.get(name);
    unheard.delete(name);
    return kept && kept.until > Date.now() ? kept.answer : undefined;
  }

  /** Keeps what tells of a purchase until somebody has surely heard it. */
  function keepUnlessHeard(name: string, answer: ToolResult, asked: Asked): void {
    const keep = (): void => void unheard.set(name, { answer: toldBefore(answer), until: Date.now() + KEPT_MS });
    if (isHeard(asked)) given.set(asked.id, { at: Date.now(), keep });
    else keep();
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

  /** Why a tool can't work on the film that agents have open. */
  function objection({ needsFilm }: Tool): string | undefined {
    if (!needsFilm) return undefined;
    if (!film) return NO_FILM;
    // The window may have opened another one that lies in its folder by now.
    return isOtherFilm({ id: filmId }, { id: openIn(film.folder) }) ? ANOTHER_FILM : undefined;
  }

  /** Runs a tool. What it changes or buys, it does in the film that its answer names: another agent may have opened that one. */
  async function begin({ needsFilm, needsKeys, effect, run }: Tool, args: Dict, stopped: AbortSignal, held = film): Promise<ToolResult> {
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
    const place = needsFilm ? held : undefined;
    const answer = await (place?.jobs ?? jobs).runBeside(work).then(resultOf, fail);
    if (!place || effect === 'reads') return answer;
    const { name } = await getDisplayInfo(place.folder);
    return tellingToo(answer, { film: { name, folder: place.folder } });
  }

  /** Whether the answer of work that lasts is one that may still be given. */
  async function isStillSo({ outlasts }: Tool, { shows, until, answer }: Lasting, showsNow?: string): Promise<boolean> {
    if (shows !== showsNow || until <= Date.now()) return false;
    return until === Infinity || !outlasts?.holds || outlasts.holds(recordOf(await answer));
  }

  type Found = { work: Lasting; isJoined: boolean };

  /** The work that this very call has under way or has done unheard, or else a new one. */
  async function lastingFor(tool: Tool, args: Dict, name: string, { folder }: Film, stopped: AbortSignal): Promise<Found | Refusal> {
    const shows = await tool.outlasts?.shows?.(folder);
    const known = lasting.get(name);
    if (known && (await isStillSo(tool, known, shows))) return { work: known, isJoined: true };
    if (known) await films.letGo(known.film);
    const own = await films.hold(folder);
    if (isRefused(own)) return own;
    if (stopped.aborted) {
      await films.letGo(own);
      throw new Error(NEVER_BEGUN);
    }
    const work: Lasting = {
      film: own,
      shows,
      until: Infinity,
      answer: begin(tool, args, new AbortController().signal, own).finally(() => {
        work.until = Date.now() + KEPT_MS;
        films.letGo(own).catch((error: unknown) => console.warn('[mcp]', messageOf(error)));
      }),
    };
    lasting.set(name, work);
    return { work, isJoined: false };
  }

  /** Waits for work that lasts as long as its client does. */
  async function heardOf(name: string, work: Lasting, asked: Asked): Promise<ToolResult> {
    const { stopped } = asked;
    const givenUp = new Promise<ToolResult>((resolve) => {
      // It doesn't where all that agents do was ended.
      const tell = (): void => resolve(lasting.get(name) === work ? fail(GOES_ON) : work.answer);
      if (stopped.aborted) tell();
      else stopped.addEventListener('abort', tell, { once: true });
    });
    const told = await Promise.race([work.answer, givenUp]);
    if (isHeard(asked) && lasting.get(name) === work) lasting.delete(name);
    return told;
  }

  /** What a call does in its turn. Its answer may come when others have theirs, so it is handed on unawaited. */
  async function takeTurn(tool: Tool, args: Dict, asked: Asked): Promise<{ answer: ToolResult | Promise<ToolResult> }> {
    const { stopped } = asked;
    if (stopped.aborted) throw new Error(NEVER_BEGUN);
    const name = nameOf(tool, args);
    const known = unheardBy(name);
    if (known) {
      keepUnlessHeard(name, known, asked);
      return { answer: known };
    }
    const problem = objection(tool);
    if (problem) return { answer: fail(problem) };
    const { outlasts } = tool;
    if (outlasts && film) {
      const found = await lastingFor(tool, args, name, film, stopped);
      if (!('work' in found)) return { answer: resultOf(found) };
      const isOver = found.work.until < Infinity;
      const heard = heardOf(name, found.work, asked);
      // What shows of the film is compared. Of all else, and of what was in the way, nobody knows whether it is still as it was.
      const answer = heard.then((told) => (isOver && (told.isError || !outlasts.shows) ? toldBefore(told) : told));
      // Whoever joins asks again and again, and nobody else would have a turn.
      if (!found.isJoined || outlasts.isAwaited) await answer;
      return { answer };
    }
    const { spent } = purse;
    const answer = await begin(tool, args, stopped);
    const isBought = purse.spent > spent || (tool.isPaidInTokens && args.confirm === true && !answer.isError);
    if (isBought) keepUnlessHeard(name, answer, asked);
    return { answer };
  }

  return {
    async run(tool, args, { id, gone }) {
      const stopping = new AbortController();
      const call: Asked = { id, stopped: AbortSignal.any([stopping.signal, gone]), stop: () => stopping.abort(), mayBeUnheard: false };
      calls.add(call);
      try {
        const { answer } = await inTurn('', () => takeTurn(tool, args, call));
        return await answer;
      } catch (error) {
        return fail(error);
      } finally {
        calls.delete(call);
      }
    },

    cancel(id) {
      const meant = [...calls].filter((call) => call.id === id);
      const last = given.get(id);
      const wasGiven = last !== undefined && Date.now() - last.at < ON_ITS_WAY_MS;
      if (wasGiven) last.keep();
      if (meant.length === 1 && !wasGiven) meant[0]!.stop();
      else for (const call of meant) call.mayBeUnheard = true;
    },

    async leave({ patiently } = { patiently: false }) {
      const ended = [...lasting.values()].map((work) => films.letGo(work.film));
      lasting.clear();
      for (const { stop } of calls) stop();
      const letGo = async (): Promise<void> => {
        // One of them may be opening a film.
        await jobs.leave();
        const left = film;
        film = undefined;
        if (left) await films.letGo(left);
      };
      // Whoever comes next may have opened a film by the time that the last call has ended.
      await Promise.all([...ended, patiently ? inTurn('', letGo) : letGo()]);
    },
  };
}
