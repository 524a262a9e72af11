/*
 * Wraps made-up dialogs and counts how often the page gets the focus back and what is told about
 * dialogs being open. The first half covers one dialog at a time, answered or failed; the second
 * half lets two overlap.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Dialogs } from '../platform/dialogs/dialogs.ts';
import { returningFocus } from './returnFocus.ts';

test('the page has the keys again after a file dialog, also after one that failed', async () => {
  // Promising `never` lets this one function stand in for dialogs with different answer types.
  const ask = async ({ title }: { title: string }): Promise<never> => {
    if (title === 'fails') throw new Error('no dialog');
    return ['/a.png'] as never;
  };
  let focused = 0;
  const dialogs: Dialogs = { openFiles: ask, openFolder: ask, openFolders: ask, saveFile: ask, message: ask, dismiss: () => undefined };
  const { openFiles, openFolder } = returningFocus(dialogs, () => (focused += 1), () => undefined);
  assert.deepEqual(await openFiles({ title: 'answers' }), ['/a.png']);
  // The error has to reach the caller, and the focus still returns: one for each dialog makes 2.
  await assert.rejects(openFolder({ title: 'fails' }));
  assert.equal(focused, 2);

  // A dialog that gives way to the next one leaves the window behind that.
  const answers: (() => void)[] = [];
  const told: boolean[] = [];
  // Each call stores its resolver, so the test decides which dialog closes when.
  const waiting: Dialogs = { ...dialogs, openFiles: () => new Promise((resolve) => answers.push(() => resolve([]))) };
  const { openFiles: openMore } = returningFocus(waiting, () => (focused += 1), (isOpen) => told.push(isOpen));
  const both = [openMore({ title: 'first' }), openMore({ title: 'second' })];
  // The count stays at 2 when the first dialog closes, since the second is still open, and rises
  // to 3 after that one.
  for (const [index, wanted] of [2, 3].entries()) {
    answers[index]!();
    await both[index];
    assert.equal(focused, wanted);
  }
  assert.deepEqual(told, [true, true, false], 'open as long as one of them is');
});
