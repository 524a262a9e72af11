/** The states of one sketch since it was opened, oldest first, and which of them is on the sheet. */
export type History<State> = {
  readonly states: readonly State[];
  readonly at: number;
  /** The sketch as it was opened had to make room, and no undo reaches it any more. */
  readonly isCut: boolean;
};

/** Each of them holds every pixel. */
const MOST_STATES = 12;

export const begunWith = <State>(state: State): History<State> => ({ states: [state], at: 0, isCut: false });

/** What was undone before is given up for it. */
export function withState<State>({ states, at, isCut }: History<State>, state: State): History<State> {
  const all = [...states.slice(0, at + 1), state];
  const kept = all.slice(-MOST_STATES);
  return { states: kept, at: kept.length - 1, isCut: isCut || kept.length < all.length };
}

/** One step back or forth, or the same history at its end. */
export const stepped = <State>(history: History<State>, step: 1 | -1): History<State> =>
  history.at + step in history.states ? { ...history, at: history.at + step } : history;

/** Whether the sheet may show something else than when it was opened. */
export const isDrawnOn = ({ at, isCut }: History<unknown>): boolean => at > 0 || isCut;
