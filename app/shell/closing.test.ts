import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newSaveWatch, watchSave } from '../project/saveWatch.ts';
import { createClosing } from './closing.ts';

/** Time passes only when a test says so. */
function desk(answers: number[] = [], isBusy = false) {
  const saves = newSaveWatch();
  const seen = { flushes: 0, questions: [] as string[], ended: 0 };
  // Holds the resolver of the latest wait alone; one call ends one waiting turn, and a second turn
  // has to have begun before it can be ended.
  let passTime: () => void = () => undefined;
  const closing = createClosing({
    saves,
    isBusy: () => isBusy,
    requestFlush: () => void seen.flushes++,
    ask: async ({ title, buttons }) => {
      seen.questions.push(`${title}: ${buttons[1]}`);
      // `??` lets the answer 0 through. Once the list is empty the question fails, as it does when
      // no dialog can be shown.
      return answers.shift() ?? Promise.reject(new Error('no display'));
    },
    end: async () => void seen.ended++,
    wait: () => new Promise((resolve) => (passTime = resolve)),
  });
  // Wrapped so that the current resolver is looked up at each call; handing out `passTime` itself
  // would pass on the initial empty function.
  return { saves, seen, closing, passTime: () => passTime() };
}

/**
 * Promise steps that are ready run before the next immediate, so the logic has gone as far as it
 * can by then.
 */
const settle = () => new Promise((resolve) => setImmediate(resolve));

test('a settled save closes the window once, however often it was asked', async () => {
  const { closing, seen } = desk();
  const leaving = closing.leave('close');
  // Finds the state `flushing` and returns without a second flush.
  void closing.leave('close');
  // May follow directly: `leave` runs without a pause up to the flush request, and by then the
  // resolver for this answer is in place.
  closing.flushed(true);
  await leaving;
  await closing.leave('quit');
  assert.deepEqual(seen, { flushes: 1, questions: [], ended: 1 });
});

test('after a failed save the user may stay, and later leave all the same', async () => {
  // 0 stays and puts the state back to idle, so the second round flushes anew; 1 then leaves.
  const { closing, seen } = desk([0, 1]);
  for (const way of ['close', 'quit'] as const) {
    const leaving = closing.leave(way);
    closing.flushed(false);
    await leaving;
  }
  assert.deepEqual(seen, {
    flushes: 2,
    questions: ['Could not save your project: Close anyway (lose changes)', 'Could not save your project: Quit anyway (lose changes)'],
    ended: 1,
  });
});

test('a film that is just being rendered is worth a question', async () => {
  // The save succeeds here; being busy is enough to turn that success into the question about
  // unfinished work.
  const { closing, seen } = desk([0], true);
  const leaving = closing.leave('close');
  closing.flushed(true);
  await leaving;
  assert.deepEqual(seen, { flushes: 1, questions: ['Something is not finished yet: Close anyway (lose changes)'], ended: 0 });
});

test('whoever closes the window once more, since the question lies behind it, is asked again', async () => {
  let questions = 0;
  let ended = 0;
  const closing = createClosing({
    saves: newSaveWatch(),
    isBusy: () => true,
    requestFlush: () => setImmediate(() => closing.flushed(true)),
    // The first question stays open until its signal dismisses it, which counts as staying; the
    // second is answered with leaving at once.
    ask: (_, signal) => new Promise((resolve) => (++questions === 2 ? resolve(1) : signal.addEventListener('abort', () => resolve(0)))),
    end: async () => void ended++,
    wait: () => new Promise(() => undefined),
  });
  const first = closing.leave('close');
  // Until the question is up there is nothing to dismiss, and further calls would simply return.
  while (!questions) await settle();
  // Both new calls dismiss the first question and wait for that round to end. The `close` then
  // starts a new round, and the `quit` finds it under way and returns: two questions, one ending.
  await Promise.all([closing.leave('close'), closing.leave('quit'), first]);
  assert.deepEqual([questions, ended], [2, 1]);
});

test('a silent page costs one wait, a save under way a second one', async () => {
  const { closing, seen, passTime } = desk();
  const leaving = closing.leave('close');
  // No save is running and no failure was added, so silence counts as settled after one turn.
  passTime();
  await leaving;
  assert.deepEqual(seen, { flushes: 1, questions: [], ended: 1 });

  const slow = desk([1]);
  let finish: (answer: { ok: boolean }) => void = () => undefined;
  const save = watchSave(slow.saves, () => new Promise<{ ok: boolean }>((resolve) => (finish = resolve)));
  const slowLeaving = slow.closing.leave('close');
  slow.passTime();
  // Lets the second wait begin, so that the later `passTime` ends that one and not the first
  // again.
  await settle();
  assert.equal(slow.seen.ended, 0);
  finish({ ok: false });
  await save;
  slow.passTime();
  await slowLeaving;
  assert.equal(slow.seen.questions.length, 1, 'the failure was seen although the page never answered');
});

test('a drive that never answers is no settled save; without a dialog the window still closes', async () => {
  const { closing, saves, seen, passTime } = desk();
  // This save stays under way through both turns, which leads to the question about a running
  // save. With no answers prepared the question fails, and that counts as leaving.
  void watchSave(saves, () => new Promise<{ ok: boolean }>(() => undefined));
  const leaving = closing.leave('quit');
  passTime();
  await settle();
  passTime();
  await leaving;
  assert.deepEqual(seen, { flushes: 1, questions: ['Your project is still being saved: Quit anyway (lose changes)'], ended: 1 });
});
