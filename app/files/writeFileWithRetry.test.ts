/*
 * Writes through a folder that is missing at first and turns up during the waits, then through one
 * that never does. The waiting is handed in as a function, so no real time passes and the test can
 * change the disk between two attempts.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, readFile, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { writeFileWithRetry } from './writeFileWithRetry.ts';

test('a folder that is hidden for a moment costs no result, and one that is gone is not made up anew', async (t) => {
  const root = await mkdtemp(join(tmpdir(), 'zemro-retry-'));
  t.after(() => rm(root, { recursive: true }));
  await mkdir(join(root, 'away'));
  const waits: number[] = [];
  const path = join(root, 'film', 'video', 'clip.mp4');
  await writeFileWithRetry(path, Buffer.from('clip'), async (ms) => {
    // `push` answers the new length, so the folder appears during the third wait and the fourth
    // attempt succeeds. Only "film" comes back: its "video" folder is made by the writer, which it
    // can do once the parent exists.
    if (waits.push(ms) === 3) await rename(join(root, 'away'), join(root, 'film'));
  });
  // Each wait is 200 ms longer than the one before, one for each of the three failed attempts.
  assert.deepEqual(waits, [200, 400, 600]);
  assert.equal(await readFile(path, 'utf8'), 'clip');

  // Only the last folder of a path is ever made. With "gone" missing, "video" can't be made
  // either, and after eight attempts the last error comes out.
  await assert.rejects(writeFileWithRetry(join(root, 'gone', 'video', 'clip.mp4'), Buffer.from('clip'), async () => undefined), { code: 'ENOENT' });
  // "away" now bears the name "film", and nothing was made for the path that failed.
  assert.deepEqual(await readdir(root), ['film']);
});
