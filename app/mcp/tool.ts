import type { z, ZodObject, ZodRawShape } from 'zod';
import type { Refusal } from '../core/answers.ts';
import type { Dict } from '../core/values.ts';
import type { Stopping } from '../jobs/jobs.ts';
import type { Film } from '../project/films.ts';
import type { Machine } from '../studio.ts';
import type { Purse } from './spending.ts';
import { TOOL_TABLE, type Effect, type ToolName } from './toolTable.ts';

/**
 * What a tool is handed beside its arguments. As a job it tells when to end: `isStopping` once the client has given up,
 * when nothing further begins and what a service has in hand is paid for and comes to its end; `signal` when all must
 * end now.
 */
export type Call = Stopping & {
  /** Fires together with `isStopping`: for work that costs nothing, such as a pass of FFmpeg. */
  readonly stopped: AbortSignal;
  readonly machine: Machine;
  readonly purse: Purse;
  /** The film that agents have open. */
  readonly film: Film | undefined;
  /** Opens a film for all agents, in place of the one that was open; `force` takes its lock from whoever left it. */
  open(folder: string, options?: { force?: boolean }): Promise<Refusal | undefined>;
};

export type FilmCall = Call & { readonly film: Film };

type CallOf<Name extends ToolName> = (typeof TOOL_TABLE)[Name]['needsFilm'] extends true ? FilmCall : Call;

type Definition<Shape extends ZodRawShape, Handed> = {
  /** For the agent: what the tool does, whether it is free, and what to call before or after it. */
  description: string;
  /** The arguments. What isn't named here never reaches `run`. */
  schema: Shape;
  /**
   * For what costs nothing and takes minutes: it goes on when its client gives up, and the same call again joins it or
   * gets its answer.
   */
  outlasts?: {
    /** What it shows of the film. If that has changed by the next call, the work is ended and begun anew. */
    shows?(folder: string): Promise<string>;
    /** Whether what an answer tells of is still there. If not, nobody gets that answer any more. */
    holds?(answer: Dict): Promise<boolean>;
    /** Keeps later calls waiting also when somebody has joined it: they may need what it puts into the film. */
    isAwaited?: boolean;
  };
  /** The arguments under one name each, with what is usual where it was left out: whoever asks again may word them otherwise. */
  asOne?(args: z.infer<ZodObject<Shape>>): Dict;
  /** What it buys goes to the user's account with a language model, and no purse counts it. It answers only once that is in the film. */
  isPaidInTokens?: true;
  /**
   * Answers a record, which goes out with `ok: true` before it. One with an `error`, or a thrown error, fails the call
   * with that sentence; one with `ok: false` and more to say goes out as it is.
   */
  run(args: z.infer<ZodObject<Shape>>, call: Handed): object | Promise<object>;
};

export type Tool<Name extends ToolName = ToolName> = Definition<ZodRawShape, FilmCall> & {
  name: Name;
  title: string;
  effect: Effect;
  needsFilm: boolean;
  needsKeys: boolean;
};

export const tool = <Name extends ToolName, Shape extends ZodRawShape>(name: Name, definition: Definition<Shape, CallOf<Name>>): Tool<Name> =>
  // Only the table knows which tools are called without a film, and the session goes by it.
  Object.freeze({ name, ...TOOL_TABLE[name], ...(definition as unknown as Definition<ZodRawShape, FilmCall>) });
