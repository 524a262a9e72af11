/*
 * Checks on real temporary folders that forgetting a sheet through one film leaves the note of
 * another alone, even where a link joins their picture folders.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { FOLDER, forgetSheets, keepSheet, keptSheets } from './kept.ts';

test('a sheet that waits in another film stays there, also when a link leads to it', async (t) => {
  const root = await mkdtemp(join(tmpdir(), 'zemro-kept-'));
  t.after(() => rm(root, { recursive: true, force: true }));
  const [mine, stranger] = [join(root, 'mine'), join(root, 'stranger')];
  await mkdir(join(mine, FOLDER), { recursive: true });
  await mkdir(stranger);
  // Windows lets a junction be made without special rights; other platforms ignore the type.
  await symlink(join(mine, FOLDER), join(stranger, FOLDER), 'junction');
  const sheet = { name: 'Mara', description: 'a keeper', references: [`${FOLDER}/charsheet-mara-1_front.jpg`] };
  await keepSheet(mine, sheet, true);
  await forgetSheets(stranger, sheet.references);
  assert.deepEqual(await keptSheets(mine), [sheet]);
  // The same references now do remove the note, so it was the folder that made the difference
  // before.
  await forgetSheets(mine, sheet.references);
  assert.deepEqual(await keptSheets(mine), []);
});
