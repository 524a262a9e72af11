/*
 * Runs the writers of whole files against a real folder and looks at what lies there afterwards,
 * names as well as contents. Each test hands in its own way of filling a file, so that it can
 * break off halfway, note the hidden name or copy a protected source. Counting the entries of the
 * folder shows whether a hidden file was left behind.
 */
import assert from 'node:assert/strict';
import { chmod, mkdtemp, readdir, readFile, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { beforeEach, afterEach, test } from 'node:test';
import { addFile, copyOf, newFile, replaceFile, replaceOrAdd } from './wholeFile.ts';

let folder = '';
// Each test gets an empty folder, since several of them compare everything that lies in it.
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'whole-file-'))));
afterEach(() => rm(folder, { recursive: true, force: true }));

const holding = (text: string) => (path: string) => writeFile(path, text);

test('files made at once under one name all get their own', async () => {
  await writeFile(join(folder, 'still.png'), 'old');
  const texts = ['a', 'b', 'c', 'd'];
  // All four calls run at once, so they compete for the same free numbers.
  const names = await Promise.all(texts.map((text) => newFile(folder, 'still', '.png', holding(text))));
  // Which call gets which number is open, hence the sorting; only the set of names is fixed.
  assert.deepEqual(names.toSorted(), ['still_2.png', 'still_3.png', 'still_4.png', 'still_5.png']);
  const contents = await Promise.all(['still.png', ...names].map((name) => readFile(join(folder, name), 'utf8')));
  // The names come in the order of the texts, so each text must lie under the very name its call
  // answered.
  assert.deepEqual(contents, ['old', ...texts]);
  // The old picture and four new ones: a fifth new entry would be a hidden file that stayed.
  assert.equal((await readdir(folder)).length, 5);
});

test('a file that can’t be finished leaves everything as it was', async () => {
  await writeFile(join(folder, 'model.glb'), 'old');
  // Fails after some bytes are on the disk, so there is a hidden file to clear away.
  const full = async (path: string): Promise<never> => {
    await writeFile(path, 'half');
    throw new Error('The disk is full.');
  };
  for (const write of [
    () => newFile(folder, 'model', '.glb', full),
    () => addFile(join(folder, 'other.glb'), full),
    () => replaceFile(join(folder, 'model.glb'), full),
  ]) {
    await assert.rejects(write(), /full/);
  }
  // Here the filling succeeds and only taking the name fails, so the finished hidden file has to
  // go as well.
  await assert.rejects(addFile(join(folder, 'model.glb'), holding('new')), { code: 'EEXIST' });
  assert.deepEqual(await readdir(folder), ['model.glb']);
  assert.equal(await readFile(join(folder, 'model.glb'), 'utf8'), 'old');
});

test('a film is kept when a player has the earlier one open', async () => {
  const path = join(folder, 'cut.mp4');
  // Stands in for the step that moves the new file over the old one, and fails with the code it is
  // given.
  const refusing = (code: string) => async (): Promise<never> => {
    throw Object.assign(new Error('Held'), { code });
  };
  assert.equal(await replaceOrAdd(path, holding('old')), path);
  // EPERM counts as held by another program, so the new film goes to the next free name and the
  // old one stays.
  assert.equal(await replaceOrAdd(path, holding('new'), refusing('EPERM')), join(folder, 'cut_2.mp4'));
  // A full disk is not a held file: the error is passed on and no second name is tried.
  await assert.rejects(replaceOrAdd(path, holding('lost'), refusing('ENOSPC')), /Held/);
  assert.deepEqual(await Promise.all(['cut.mp4', 'cut_2.mp4'].map((name) => readFile(join(folder, name), 'utf8'))), ['old', 'new']);
  assert.equal((await readdir(folder)).length, 2);
});

test('a film takes away what a crash has left of an earlier one, and nothing that is still being written or somebody else’s', async () => {
  // Two days, as leftovers without a process number in their name are removed only when older than
  // one day.
  const old = new Date(Date.now() - 2 * 24 * 3600 * 1000);
  // Only the first name has the full shape of an unfinished film. The second lacks the film part,
  // the third the twelve characters and the "tmp", so both stay although they are just as old.
  for (const name of ['.0123456789ab.tmp.film.mp4', '.0123456789ab.tmp.mp4', '.a.film.mp4']) {
    await writeFile(join(folder, name), '');
    await utimes(join(folder, name), old, old);
  }
  // The right shape but written just now, as by a film still in the making: its age alone keeps
  // it.
  await writeFile(join(folder, '.ba9876543210.tmp.film.mp4'), '');
  await replaceOrAdd(join(folder, 'cut.mp4'), holding('new'));
  assert.deepEqual((await readdir(folder)).sort(), ['.0123456789ab.tmp.mp4', '.a.film.mp4', '.ba9876543210.tmp.film.mp4', 'cut.mp4']);
});

test('a program that reads the format from the name can write each file', async () => {
  const path = join(folder, 'clip.mp4');
  const endings: string[] = [];
  // Notes the ending of the path that it is really given, which is the hidden one and not the
  // final name.
  const fill = async (hidden: string): Promise<void> => {
    endings.push(extname(hidden));
    await writeFile(hidden, 'film');
  };
  await newFile(folder, 'clip', '.mp4', fill);
  // The first call has made clip.mp4, so this one replaces a file that exists.
  await replaceFile(path, fill);
  await addFile(join(folder, 'other.mp4'), fill);
  assert.deepEqual(endings, ['.mp4', '.mp4', '.mp4']);
});

test('a copy of a write-protected file can be changed', async () => {
  const source = join(folder, 'source.wav');
  await writeFile(source, 'sound');
  await chmod(source, 0o444);
  await replaceFile(join(folder, 'copy.wav'), copyOf(source));
  // 0o200 is the owner's right to write, which the source has lost and the copy must have.
  assert.ok((await stat(join(folder, 'copy.wav'))).mode & 0o200);
});
