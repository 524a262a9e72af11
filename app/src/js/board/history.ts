import { publish } from '../common/operations.ts';
import { toast } from '../common/toast.ts';
import { render } from './drawing/index.ts';
import { boardNow, putOnBoard } from './persistence/boardNow.ts';
import { save } from './persistence/index.ts';
import { board, type BoardProject } from './state.ts';

const MOST_STEPS = 50;

type Step = { state: BoardProject; action: string };

/** States of the board, newest last. They share whatever they have in common. */
const past: Step[] = [];
const future: Step[] = [];

function remember(state: BoardProject, action: string): void {
  past.push({ state, action });
  if (past.length > MOST_STEPS) past.shift();
}

/** Called before every change, with what the user is about to do. */
export function pushHistory(action = 'Change'): void {
  if (!board.project) return;
  remember(boardNow(), action);
  future.length = 0;
}

function putBack({ state }: Step, now: BoardProject): void {
  putOnBoard(state, now);
  render();
  void save(true);
}

export function doUndo(): void {
  const step = past.pop();
  if (!step) return toast('Nothing to undo');
  const now = boardNow();
  future.push({ state: now, action: 'redo' });
  putBack(step, now);
  toast(`↶ Undone: ${step.action}`);
}

export function doRedo(): void {
  const step = future.pop();
  if (!step) return toast('Nothing to redo');
  const now = boardNow();
  remember(now, 'undo');
  putBack(step, now);
  toast('↷ Redone');
}

export function clearHistory(): void {
  past.length = 0;
  future.length = 0;
}

publish({ doUndo, doRedo });
