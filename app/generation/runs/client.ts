import type { Refusal } from '../../core/answers.ts';
import type { Stopping } from '../../jobs/jobs.ts';
import { pointless } from '../../net/orders.ts';
import type { Shot } from '../../project/records.ts';
import type { BatchProgress } from '../types.ts';

/** The limit that somebody spends within. */
export type Purse = {
  /** Asked before each piece, with what it costs; the first "no" ends the work. */
  covers(price: number): boolean;
  /** Buys a piece and counts it from the moment a service has taken the order, whatever becomes of the result. */
  pay<T>(price: number, buy: (onProgress: (step: { phase: string }) => void) => Promise<T>): Promise<T>;
};

/** Whoever has many pieces made. */
export type Client = {
  /** Lets no further piece begin; the one under way is paid for and comes to its end. */
  signal?: AbortSignal;
  /** Hears how far the work is. */
  send(progress: BatchProgress): void;
  /** Why nothing is to be ordered for this shot, as the film has it by now. The others go on. */
  objection?(shot: Shot): string | undefined;
  purse?: Purse;
};

/** The same job, which ends as well when its client has had enough. */
export const stoppedBy = <Work extends Stopping>(job: Work, client?: AbortSignal): Work => ({
  ...job,
  isStopping: () => job.isStopping() || client?.aborted === true,
});

/** The key of a service as it is when a piece's turn comes: without one no other piece can be ordered either. */
export function stillThere<Key extends { ok: true }>(key: Key | Refusal): Key {
  if (!key.ok) throw pointless(key.error);
  return key;
}

export const sumOf = (figures: readonly number[]): number => figures.reduce((sum, figure) => sum + figure, 0);
