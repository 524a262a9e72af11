import { CANCELLED, isRefusal, messageOf, refuse, type Refusal } from '../core/answers.ts';
import { uid } from '../core/ids.ts';

/** How work that takes minutes learns that it is to end. */
export type Stopping = {
  /** Fires when the work must end now. */
  readonly signal: AbortSignal;
  /** Whether the piece under way is the last: it is paid for and comes to its end. */
  isStopping(): boolean;
};

export type Job = Stopping & {
  /** Says how far the work is, and what its user has to hear at its end. */
  tell(step: Step & { notices?: string[] }): void;
};

/** What its user sees of long work. Work without this, such as each piece of a batch, isn't listed. */
export type Shown = {
  what: 'still' | 'clip' | 'angles' | 'sheet' | 'voices' | 'film';
  shotId?: string;
  /** How its user can stop it, if at all. */
  stop?: 'now' | 'after piece';
};

/** Which shot is at its turn, and which piece of how many. */
export type Step = { shotId?: string; current?: number; total?: number };

export type Listed = Shown & Step & { id: string; isStopping: boolean };

/** How listed work came out. */
export type Ended = Listed & { error?: string; notices: string[] };

export type Jobs = {
  /**
   * Runs work of which there is one of each name at a time. A second one is refused with the sentence `busy`;
   * one that comes while the first is being ended waits for that.
   */
  run<T>(name: string, busy: string, work: (job: Job) => Promise<T>, shown?: Shown): Promise<T | Refusal>;
  /** Runs work of which there may be any number side by side. It ends with the film like all other. */
  runBeside<T>(work: (job: Job) => Promise<T>, shown?: Shown): Promise<T>;
  isRunning(name: string): boolean;
  /** When work of this name began, whoever runs it, in milliseconds since 1970; nothing while there is none. */
  runningSince(name: string): number | undefined;
  /** Whether anything is under way, also what was stopped and is busy with its last piece. */
  isBusy(): boolean;
  /** Lets no further piece of the work begin; answers whether there was any. New work of this name may start at once. */
  stop(name: string): boolean;
  /** Ends the work now; answers whether there was any. */
  abort(name: string): boolean;
  /** Ends everything, what was stopped before included, and waits until nothing of it writes any more. */
  leave(): Promise<void>;
  /** All that is shown of the work on this film, whoever has begun it. */
  list(): Listed[];
  /** Stops what is listed, in its own way; answers whether that could be stopped. */
  stopListed(id: string): boolean;
};

type Running = { readonly signal: AbortSignal; readonly since: number; end(): void; stop(): void; ended: Promise<unknown>; listed(): Listed };

/** What all holders of a film share: none of them begins what another one is at, and each can list the work of all. */
export type SharedJobs = {
  /** Who runs work of each name now. */
  names: Map<string, Running>;
  listed: Set<Running>;
  /** Called within the work itself, when the list has changed. */
  changed(now: Listed[], ended?: Ended): void;
};

export const sharedJobs = (changed: SharedJobs['changed'] = () => undefined): SharedJobs => ({ names: new Map(), listed: new Set(), changed });

/** Why work has failed; nothing where it was called off. */
function reasonOf(answer: unknown): string | undefined {
  const { error } = isRefusal(answer) ? (answer as Partial<Refusal>) : {};
  return error === CANCELLED ? undefined : error;
}

/** The long work of one holder of a film, who stops and ends nothing but that, unless it is chosen from the list. */
export function createJobs({ names: holders, listed, changed }: SharedJobs = sharedJobs()): Jobs {
  /** Stopped work has let go of its name, and is still busy with its last piece. */
  const all = new Set<Running>();

  const list = (): Listed[] => [...listed].map((job) => job.listed());

  function own(name: string): Running | undefined {
    const job = holders.get(name);
    return job && all.has(job) ? job : undefined;
  }

  async function begin<T>(work: (job: Job) => Promise<T>, shown?: Shown, name?: string): Promise<T> {
    const ending = new AbortController();
    const { signal } = ending;
    let isStopped = false;
    const isStopping = (): boolean => isStopped || signal.aborted;
    const id = uid();
    let at: Step = {};
    let notices: string[] = [];
    const listing = (): Listed => ({ ...shown!, ...at, id, isStopping: isStopping() });
    const tellChange = (ended?: Ended): void => void (shown && changed(list(), ended));

    const result = (async () =>
      work({
        signal,
        isStopping,
        tell({ notices: told = notices, ...step }) {
          notices = told;
          const isNews = Object.entries(step).some(([key, value]) => at[key as keyof Step] !== value);
          at = { ...at, ...step };
          if (isNews) tellChange();
        },
      }))();
    const job: Running = {
      signal,
      since: Date.now(),
      listed: listing,
      end() {
        ending.abort();
        tellChange();
      },
      stop() {
        isStopped = true;
        tellChange();
      },
      ended: result.catch(() => undefined),
    };
    all.add(job);
    if (name !== undefined) holders.set(name, job);
    if (shown) listed.add(job);
    tellChange();

    let end: Ended | undefined;
    try {
      const answer = await result;
      const error = reasonOf(answer);
      // A place to write to was asked for, and none was named.
      if (error || isStopping() || !isRefusal(answer)) end = { ...listing(), notices, ...(error && { error }) };
      return answer;
    } catch (error) {
      end = { ...listing(), notices, ...(!signal.aborted && { error: messageOf(error) }) };
      throw error;
    } finally {
      all.delete(job);
      listed.delete(job);
      if (name !== undefined && holders.get(name) === job) holders.delete(name);
      tellChange(end);
    }
  }

  return {
    async run(name, busy, work, shown) {
      for (let other = holders.get(name); other; other = holders.get(name)) {
        if (!other.signal.aborted) return refuse(busy);
        await other.ended;
      }
      return begin(work, shown, name);
    },

    runBeside: begin,
    isRunning: (name) => holders.has(name),
    runningSince: (name) => holders.get(name)?.since,
    isBusy: () => all.size > 0,

    stop(name) {
      const job = own(name);
      job?.stop();
      return job !== undefined && holders.delete(name);
    },

    abort(name) {
      const job = own(name);
      if (!job || job.signal.aborted) return false;
      job.end();
      return true;
    },

    async leave() {
      const leaving = [...all];
      for (const job of leaving) job.end();
      await Promise.all(leaving.map(({ ended }) => ended));
    },

    list,

    stopListed(id) {
      const job = [...listed].find((one) => one.listed().id === id);
      const now = job?.listed();
      if (!job || !now?.stop || now.isStopping) return false;
      if (now.stop === 'now') job.end();
      else {
        for (const [name, holder] of holders) if (holder === job) holders.delete(name);
        job.stop();
      }
      return true;
    },
  };
}
