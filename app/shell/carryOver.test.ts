/*
 * Builds an old and a new data folder in a temporary place, runs the migration and compares what
 * lies on disk afterwards. The migration returns nothing and logs its failures instead of
 * throwing, so the folders are the evidence. Calls are repeated on the same folders, because what
 * a call does depends on whether the new folder exists and still holds the marker.
 */
import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { migrateUserDataOnce } from './carryOver.ts';

/**
 * Folders are listed as well as files, relative to the start; sorting makes the result independent
 * of the order in which the disk lists them.
 */
const files = (folder: string) => readdirSync(folder, { recursive: true }).map(String).sort();

test('data of the earlier name is carried over once, without its caches', async () => {
  const appData = mkdtempSync(join(tmpdir(), 'zemro-carry-'));
  const [old, current] = [join(appData, 'PLANQUET'), join(appData, 'ZEMRO')];
  // Without old data not even the new folder may appear: existing without a marker, it would count
  // as finished and block the real migration below.
  await migrateUserDataOnce(appData);
  assert.deepEqual(readdirSync(appData), []);

  mkdirSync(join(old, 'crashes'), { recursive: true });
  // `storage` has to arrive empty, since the skipped names are checked again in each subfolder.
  mkdirSync(join(old, 'storage', 'GPUCache'), { recursive: true });
  writeFileSync(join(old, 'zolt_storyboard.db'), 'accounts');
  writeFileSync(join(old, 'crashes', 'a.log'), 'x');
  const library = mkdtempSync(join(tmpdir(), 'zemro-library-'));
  // Windows makes a junction without special rights; other systems ignore this type. The copy has
  // to point at the same library rather than hold its contents.
  symlinkSync(library, join(old, '3d-library'), 'junction');
  await migrateUserDataOnce(appData);
  assert.deepEqual(files(current), ['3d-library', 'crashes', join('crashes', 'a.log'), 'storage', 'zolt_storyboard.db']);
  assert.equal(realpathSync(join(current, '3d-library')), realpathSync(library));

  // The first complete run removed the marker, so the next call returns before it looks at the old
  // folder.
  writeFileSync(join(old, 'later.bin'), 'x');
  await migrateUserDataOnce(appData);
  assert.ok(!files(current).includes('later.bin'));
});

test('a copy that was cut short is finished, and nothing newer is overwritten', async () => {
  const appData = mkdtempSync(join(tmpdir(), 'zemro-carry-'));
  const [old, current] = [join(appData, 'PLANQUET'), join(appData, 'ZEMRO')];
  mkdirSync(old);
  // A folder where the old name has a file makes this one copy fail.
  mkdirSync(join(current, 'api-key.bin.part'), { recursive: true });
  // The marker makes the existing new folder count as unfinished; without it the call would return
  // at once.
  writeFileSync(join(current, 'carry-over-under-way'), '');
  writeFileSync(join(old, 'api-key.bin'), 'key');
  writeFileSync(join(old, 'zolt_storyboard.db'), 'accounts');
  // The failure of `api-key.bin` is collected and the loop goes on, so the database still arrives.
  // The marker stays, which lets the second call try again.
  await migrateUserDataOnce(appData);
  assert.equal(readFileSync(join(current, 'zolt_storyboard.db'), 'utf8'), 'accounts');

  rmSync(join(current, 'api-key.bin.part'), { recursive: true });
  writeFileSync(join(current, 'zolt_storyboard.db'), 'newer accounts');
  await migrateUserDataOnce(appData);
  // An exact list, so it also proves that the marker and the `.part` file are gone.
  assert.deepEqual(files(current), ['api-key.bin', 'zolt_storyboard.db']);
  assert.equal(readFileSync(join(current, 'zolt_storyboard.db'), 'utf8'), 'newer accounts');
});
