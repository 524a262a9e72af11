import { placeOfShot } from '../../../project/boardOrder.ts';
import { bringingIn, type ShotChanges } from '../common/film/changedShots.ts';
import { withChange } from '../common/film/withChange.ts';
import { publish } from '../common/operations.ts';
import { toast } from '../common/toast.ts';
import { render } from './drawing/index.ts';
import { boardNow, putOnBoard } from './persistence/boardNow.ts';
import { deletedChanged, filmReplaced, othersWorkComing } from './persistence/disk.ts';
import { save } from './persistence/index.ts';
import { board, type BoardProject, type BoardShot } from './state.ts';

const MOST_STEPS = 50;

/** What the user did: the film before and after it. The states share whatever they have in common. */
export type Step = {
  action: string;
  before: BoardProject;
  /** Unknown while the film changes by nobody else's hand. */
  after?: BoardProject;
};

const past: Step[] = [];
const future: Step[] = [];

function remember(step: Step): void {
  past.push(step);
  if (past.length > MOST_STEPS) past.shift();
}

/** The last step reaches up to here; whatever comes next is no part of it. */
function closeStep(now: BoardProject): void {
  const last = past.at(-1);
  if (last) last.after ??= now;
}

/**
 * Called before every change, with what the user is about to do. Work that changes the film bit by bit
 * hands in its first step, so that one step takes all of it back, unless something else was done meanwhile.
 */
export function pushHistory(action = 'Change', begun?: Step): Step | undefined {
  if (!board.project) return undefined;
  const now = boardNow();
  future.length = 0;
  if (begun && begun === past.at(-1)) {
    if (begun.after) begun.before = withChange(now, begun.after, begun.before);
    delete begun.after;
    return begun;
  }
  closeStep(now);
  const step = { action, before: now };
  remember(step);
  return step;
}

/** Answers whether anything of the change was left to make. */
function change(now: BoardProject, from: BoardProject, to: BoardProject): boolean {
  const state = withChange(now, from, to);
  putOnBoard(state, now);
  render();
  void save(true);
  return state !== now || from === to;
}

/** Whatever is changed from here on until the next step is none by itself, such as what a dialog remembers: no undo takes it back. */
export const endStep = (): void => closeStep(boardNow());

/**
 * Takes what others have just done for the user for a step of the user's own, if they did anything; `before` is the film
 * without it. `after` is the film with it, where the user may have changed the same since. It may have been ordered long
 * ago: what its user has taken back in the meantime can still be redone.
 */
export function rememberDone(action: string, before: BoardProject, after?: BoardProject): void {
  const now = boardNow();
  if (before === (after ?? now)) return;
  closeStep(now);
  remember({ action, before, after });
}

export function doUndo(): void {
  const now = boardNow();
  closeStep(now);
  const step = past.pop();
  if (!step) return toast('Nothing to undo');
  future.push(step);
  const isUndone = change(now, step.after!, step.before);
  toast(isUndone ? `↶ Undone: ${step.action}` : `“${step.action}” stays: others have changed the same since`);
}

export function doRedo(): void {
  const step = future.pop();
  if (!step) return toast('Nothing to redo');
  const now = boardNow();
  closeStep(now);
  remember({ ...step, action: 'undo' });
  const isRedone = change(now, step.before, step.after!);
  toast(isRedone ? '↷ Redone' : 'Not redone: others have changed the same since');
}

/** A shot that is gone comes back with everything that has become of it meanwhile. */
export function bringIntoSteps(changes: ShotChanges): void {
  const changed = bringingIn<BoardProject>(changes);
  for (const step of [...past, ...future]) {
    step.before = changed(step.before);
    if (step.after) step.after = changed(step.after);
  }
}

/** A shot as the newest step knows it that does. */
export function lastSeen(shotId: string): BoardShot | undefined {
  const states = [...past, ...future.toReversed()].flatMap(({ before, after }) => (after ? [before, after] : [before]));
  for (const state of states.reverse()) {
    const place = placeOfShot(state, shotId);
    if (place) return place.shot;
  }
  return undefined;
}

deletedChanged.follow(bringIntoSteps);
othersWorkComing.follow(closeStep);
filmReplaced.follow(() => {
  past.length = 0;
  future.length = 0;
});

publish({ doUndo, doRedo });
