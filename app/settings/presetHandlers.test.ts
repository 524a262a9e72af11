/*
 * Takes the style handlers through saving, listing, reading and deleting in a temporary studio,
 * including ids that must not be deleted or lead out of the folder.
 */
import assert from 'node:assert/strict';
import { access, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { testStudio } from '../../test/support/studio.ts';
import { presetHandlers } from './presetHandlers.ts';

test('a page keeps, reads and deletes the user’s own styles, and nothing else', async (t) => {
  const studio = await testStudio(t);
  const { listPrompts, getPrompt, savePrompt, deletePrompt } = presetHandlers(studio);
  // Counted before anything is saved, so that the slice below leaves just the user's styles, which
  // are listed after the built-in ones.
  const builtin = (await listPrompts()).length;
  assert.deepEqual(await savePrompt(null, { name: 'Noir Night', systemPrompt: 'Dark.' }), { ok: true, id: 'noir-night' });
  assert.deepEqual((await listPrompts()).slice(builtin).map(({ name, custom }) => [name, custom]), [['Noir Night', true]]);
  assert.equal((await getPrompt('noir-night'))?.systemPrompt, 'Dark.');
  assert.equal((await savePrompt(null, { name: '', systemPrompt: '' })).ok, false);

  // Lies one level above the styles' folder, just where '../outside' would lead if the id were
  // joined to the path as it is.
  const outside = join(studio.userData, 'outside.json');
  await writeFile(outside, '{}');
  // An id with nothing to delete is answered like a real deletion.
  for (const id of ['noir-night', 'never-saved', '../outside']) {
    assert.deepEqual(await deletePrompt(id), { ok: true, error: null });
  }
  assert.equal(await getPrompt('noir-night'), null);
  // Rejects, and so fails the test, if the file is gone.
  await access(outside);
  assert.deepEqual(await deletePrompt('zolt-horror-dop'), { ok: false, error: 'Built-in presets cannot be deleted' });
});
