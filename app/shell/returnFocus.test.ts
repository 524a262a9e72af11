import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Dialogs } from '../platform/dialogs/dialogs.ts';
import { returningFocus } from './returnFocus.ts';

test('the page has the keys again after a file dialog, also after one that failed', async () => {
  const ask = async ({ title }: { title: string }): Promise<never> => {
    if (title === 'fails') throw new Error('no dialog');
    return ['/a.png'] as never;
  };
  let focused = 0;
  const dialogs: Dialogs = { openFiles: ask, openFolder: ask, openFolders: ask, saveFile: ask, message: ask };
  const { openFiles, openFolder } = returningFocus(dialogs, () => (focused += 1));
  assert.deepEqual(await openFiles({ title: 'answers' }), ['/a.png']);
  await assert.rejects(openFolder({ title: 'fails' }));
  assert.equal(focused, 2);
});
