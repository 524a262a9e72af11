import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { refuse, type Refusal } from '../core/answers.ts';

/**
 * A drive that has stopped answering, such as a share whose server is gone, may keep a question for hours, and with it
 * one of the few threads that all drives are asked with. So nobody waits for long, and nothing is asked twice.
 */
const MOMENT_MS = 2000;

const STEPS = 10;

/** In steps: on a machine that stood still meanwhile the time is over first, though the answer is there too. */
async function pass(ms: number, signal: AbortSignal): Promise<undefined> {
  for (let step = 0; step < STEPS; step++) await wait(ms / STEPS, undefined, { signal });
}

/** Nothing takes the place of an answer that takes too long. */
export async function inTime<T>(answer: Promise<T>, withinMs = MOMENT_MS): Promise<T | undefined> {
  const timer = new AbortController();
  const end = pass(Math.max(0, withinMs), timer.signal);
  return Promise.race([answer, end]).finally(() => timer.abort());
}

type Question = { since: number; answer: Promise<unknown> };
const open = new Map<string, Question>();

/** The same for a question that may be asked again while it is still out: then its first answer serves for all. */
export function askedInTime<T>(what: string, ask: () => Promise<T>, withinMs = MOMENT_MS): Promise<T | undefined> {
  const question = open.get(what) ?? { since: Date.now(), answer: ask().finally(() => open.delete(what)) };
  open.set(what, question);
  return inTime(question.answer as Promise<T>, question.since + withinMs - Date.now());
}

/** Whether the drive of a folder answers. Asked from the root down, all folders of a silent drive share one question. */
export async function isAnswering(folder: string, withinMs?: number): Promise<boolean> {
  const above = dirname(folder);
  if (above !== folder && !(await isAnswering(above, withinMs))) return false;
  const ask = (): Promise<boolean> => stat(folder).then(() => true, () => true);
  return (await askedInTime(`stat ${folder}`, ask, withinMs)) === true;
}

export const notAnswering = (folder: string): Refusal => refuse(`The drive of this folder does not answer: ${folder}`);
