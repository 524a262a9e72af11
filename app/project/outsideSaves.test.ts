/*
 * Makes real saves in a temporary folder and records who is told: nobody while the asking page is
 * there, the listener once it is gone or when no page asked.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { askedByPage, onOutsideSave } from './outsideSaves.ts';
import { changeProject, saveProject } from './projectFile/index.ts';

test('the window hears of every save that its page did not ask for, and of no other', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-saves-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  const heard: string[] = [];
  onOutsideSave((film) => heard.push(film));
  // `void` keeps the assigned name from being returned as the answer of the change.
  const rename = (name: string) => changeProject(folder, (film) => void (film.name = name));

  let isThere = true;
  await askedByPage(() => isThere, async () => {
    await saveProject(folder, { name: 'A', acts: [] });
    await rename('B');
    assert.deepEqual(heard, []);
    // What takes minutes may outlive its page.
    isThere = false;
    await rename('C');
  });
  assert.deepEqual(heard, [folder]);
  await rename('D');
  // The same name again changes nothing, so nothing is saved and nobody is told.
  await rename('D');
  assert.deepEqual(heard, [folder, folder]);
});
