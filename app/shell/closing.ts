import type { Flushed } from '../bridge/wire.ts';
import type { SaveWatch } from '../project/saveWatch.ts';

const ANSWER_WITHIN_MS = 4000;

export type Way = 'close' | 'quit';

const LOST = Object.freeze({
  close: { doing: 'Closing', button: 'Close anyway (lose changes)' },
  quit: { doing: 'Quitting', button: 'Quit anyway (lose changes)' },
});

export const saveFailureQuestion = (way: Way) => ({
  kind: 'warning' as const,
  title: 'Could not save your project',
  message: 'ZEMRO could not write your project to disk.',
  detail:
    'This usually means the project folder is on a drive that is full, disconnected, or locked by another program. ' +
    `${LOST[way].doing} now loses everything since the last successful save.`,
  buttons: ['Try saving again', LOST[way].button] as [string, string],
});

export const savingQuestion = (way: Way): ReturnType<typeof saveFailureQuestion> => ({
  kind: 'warning',
  title: 'Your project is still being saved',
  message: 'ZEMRO is still saving your project.',
  detail: `The drive of its folder takes long. ${LOST[way].doing} now may lose everything since the last successful save.`,
  buttons: ['Stay', LOST[way].button],
});

export const unfinishedQuestion = (way: Way): ReturnType<typeof saveFailureQuestion> => ({
  kind: 'warning',
  title: 'Something is not finished yet',
  message: 'ZEMRO is still generating, rendering or reading a script, or something you are editing is not saved yet.',
  detail: `Your film is saved. ${LOST[way].doing} now means that anything unfinished will be lost, even if you've paid for it.`,
  buttons: ['Stay', LOST[way].button],
});

const QUESTIONS = Object.freeze({ saving: savingQuestion, unfinished: unfinishedQuestion, failed: saveFailureQuestion });

type Parts = {
  saves: SaveWatch;
  /** Whether work of minutes is under way, which ends with the studio. */
  isBusy(): boolean;
  /** Asks the page to write what it holds. */
  requestFlush(): void;
  /** The position of the button pressed, 0 once the signal has dismissed the question; fails when no dialog can be shown. */
  ask(question: ReturnType<typeof saveFailureQuestion>, signal: AbortSignal): Promise<number>;
  /** Lets go of the open film and ends the window. */
  end(): Promise<void>;
  wait(ms: number): Promise<void>;
};

/** The way out of the studio: the page's last save settles first, or the user decides. */
export function createClosing({ saves, isBusy, requestFlush, ask, end, wait }: Parts) {
  let state: 'idle' | 'flushing' | 'done' = 'idle';
  let acknowledge: (answer: Flushed) => void = () => undefined;

  async function lastSaveSettled(): Promise<Flushed | 'saving'> {
    const failuresBefore = saves.failures;
    const answer = new Promise<Flushed>((resolve) => (acknowledge = resolve));
    const withinLimit = () => Promise.race([answer, wait(ANSWER_WITHIN_MS).then(() => null)]);
    requestFlush();
    let settled = await withinLimit();
    // A save that is just being written gets one more turn.
    if (settled === null && saves.running) settled = await withinLimit();
    if (settled === null && saves.running) return 'saving';
    settled ??= saves.failures === failuresBefore;
    return settled === true && isBusy() ? 'unfinished' : settled;
  }

  let leaving = Promise.resolve();
  /** There while a question waits for its answer. */
  let dismiss: (() => void) | undefined;

  async function mayLose(question: ReturnType<typeof saveFailureQuestion>): Promise<boolean> {
    const dismissed = new AbortController();
    dismiss = () => dismissed.abort();
    const answer = await ask(question, dismissed.signal).catch(() => 1);
    dismiss = undefined;
    return answer !== 0;
  }

  async function settleAndEnd(way: Way): Promise<void> {
    state = 'flushing';
    const settled = await lastSaveSettled();
    if (settled !== true && !(await mayLose(QUESTIONS[settled || 'failed'](way)))) {
      state = 'idle';
      return;
    }
    state = 'done';
    await end();
  }

  async function leave(way: Way): Promise<void> {
    // A click beside the question has put it behind the window, where nobody can answer it.
    if (dismiss) {
      dismiss();
      await leaving;
    }
    if (state !== 'idle') return;
    leaving = settleAndEnd(way);
    await leaving;
  }

  return {
    leave,
    /** The page's answer; a late one changes nothing. */
    flushed: (answer: Flushed) => acknowledge(answer),
  };
}
