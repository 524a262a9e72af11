import type { Refusal } from '../../../core/answers.ts';
import { rememberDoneTo } from './history.ts';
import { findShot } from './lookups.ts';
import { writeThroughMain } from './persistence/throughMain.ts';
import type { BoardShot } from './state.ts';

/** What a shot shows, and what follows from it. Its history and what it has cost are no part of a step. */
const shownBy = ({ src, srcLast, video, videoPoster, model, videoModel, status }: BoardShot): Partial<BoardShot> => ({
  src, srcLast, video, videoPoster, model, videoModel, status,
});

/** Has the main process put another picture or clip into a shot, as one step that can be undone. */
export async function placing<T extends { ok: boolean }>(action: string, shotId: string, ask: () => Promise<T>): Promise<T | Refusal> {
  let before: Partial<BoardShot> | undefined;
  const answer = await writeThroughMain(() => {
    const shot = findShot(shotId);
    before = shot ? shownBy(shot) : undefined;
    return ask();
  });
  if (answer.ok && before) rememberDoneTo(action, shotId, before);
  return answer;
}
