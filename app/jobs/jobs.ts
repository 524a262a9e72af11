import { refuse, type Refusal } from '../core/answers.ts';

/** What work that takes minutes is handed, so that it can be ended. */
export type Job = {
  /** Fires when the work must end now. */
  readonly signal: AbortSignal;
  /** Whether the piece under way is the last: it is paid for and comes to its end. */
  isStopping(): boolean;
};

export type Jobs = {
  /**
   * Runs work of which there is one of each name at a time. A second one is refused with the sentence `busy`;
   * one that comes while the first is being ended waits for that.
   */
  run<T>(name: string, busy: string, work: (job: Job) => Promise<T>): Promise<T | Refusal>;
  /** Runs work of which there may be any number side by side. It ends with the film like all other. */
  runBeside<T>(work: (job: Job) => Promise<T>): Promise<T>;
  isRunning(name: string): boolean;
  /** Whether anything is under way, also what was stopped and is busy with its last piece. */
  isBusy(): boolean;
  /** Lets no further piece of the work begin; answers whether there was any. New work of this name may start at once. */
  stop(name: string): boolean;
  /** Ends the work now; answers whether there was any. */
  abort(name: string): boolean;
  /** Ends everything, what was stopped before included, and waits until nothing of it writes any more. */
  leave(): Promise<void>;
};

type Running = Job & { end(): void; stop(): void; ended: Promise<unknown> };

/** Who runs work of each name now. Shared, it lets nobody begin what another one is at. */
export type JobNames = Map<string, Running>;

/** The long work of one holder of a film, who stops and ends nothing but that. */
export function createJobs(holders: JobNames = new Map()): Jobs {
  /** Stopped work has let go of its name, and is still busy with its last piece. */
  const all = new Set<Running>();

  function own(name: string): Running | undefined {
    const job = holders.get(name);
    return job && all.has(job) ? job : undefined;
  }

  async function begin<T>(work: (job: Job) => Promise<T>, name?: string): Promise<T> {
    const ending = new AbortController();
    let isStopping = false;
    const handed: Job = { signal: ending.signal, isStopping: () => isStopping || ending.signal.aborted };
    const result = (async () => work(handed))();
    const job: Running = {
      ...handed,
      end: () => ending.abort(),
      stop: () => void (isStopping = true),
      ended: result.catch(() => undefined),
    };
    all.add(job);
    if (name !== undefined) holders.set(name, job);
    try {
      return await result;
    } finally {
      all.delete(job);
      if (name !== undefined && holders.get(name) === job) holders.delete(name);
    }
  }

  return {
    async run(name, busy, work) {
      for (let other = holders.get(name); other; other = holders.get(name)) {
        if (!other.signal.aborted) return refuse(busy);
        await other.ended;
      }
      return begin(work, name);
    },

    runBeside: (work) => begin(work),
    isRunning: (name) => holders.has(name),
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
  };
}
