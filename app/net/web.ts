import { lookup } from 'node:dns';
import type { LookupFunction } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { CANCELLED } from '../core/answers.ts';
import type { Services } from '../core/services.ts';
import type { Dict } from '../core/values.ts';

/** What orders to outside services work with; a test hands in its own. */
export type Web = {
  readonly services: Services;
  /** Fails with "cancelled" as soon as the signal fires. */
  wait(ms: number, signal?: AbortSignal): Promise<void>;
  /** How the names of hosts become addresses. */
  lookup: LookupFunction;
  /** Writes down what must be known when the studio ends in the middle of an order. */
  log(line: string): void;
};

/** What an order tells on its way; the rest depends on the phase. */
export type Step = Dict & { phase: string };

/** One order on its way: how it is ended, and whom it tells how far it is. */
export type Run = {
  /** Fires when nobody waits for the result any more. */
  signal: AbortSignal;
  /** Whether nothing further may be ordered; what a service has taken comes to its end. */
  isStopping(): boolean;
  onProgress(step: Step): void;
};

/** How an order is ended. */
export type Ending = Pick<Run, 'isStopping'> & Partial<Pick<Run, 'signal'>>;

/** For what nobody can stop once it is asked for. */
export const UNSTOPPED: Ending = Object.freeze({ isStopping: () => false });

/** Buys one result and answers the addresses it can be fetched from, the wanted one first. */
export type Generate<Order> = (web: Web, apiKey: string, order: Order, run: Run) => Promise<string[]>;

export async function sleep(ms: number, signal?: AbortSignal): Promise<void> {
  try {
    await pause(ms, undefined, { signal });
  } catch (error) {
    throw new Error(CANCELLED, { cause: error });
  }
}

/** What fails for a moment is tried so often, and left in peace twice as long after each time: four minutes in all. */
export const PATIENT_TRIES = 8;
export const pauseAfter = (failures: number, firstMs = 2000): number => firstMs * 2 ** (failures - 1);

/** `pace` is a part of each wait that is kept: tests don't stand in line. */
export const openWeb = (services: Services, pace = 1, log: Web['log'] = () => undefined): Web => ({
  services,
  wait: (ms, signal) => sleep(ms * pace, signal),
  lookup,
  log,
});
