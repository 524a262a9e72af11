import assert from 'node:assert/strict';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { test } from 'node:test';
import { answer } from '../support/answer.ts';
import { descOnDisk, openBoard, until } from '../support/openBoard.ts';

test('a film goes back to a backup, and on from there', async (t) => {
  const { app, folder, describe, press, shown } = await openBoard(t);
  const { desc } = await shown(0);
  await describe(0, 'later');
  await until('the change is saved', async () => (await descOnDisk(folder, 0)) === 'later');
  await describe(0, 'latest');

  await press('openBackupsModal');
  const restore = await app.page.waitForSelector('[data-click="restoreBackup"]');
  await restore!.click();
  await answer(app.page, true);
  await app.tells('BACKUP RESTORED');
  assert.equal((await shown(0)).desc, desc);
  const backups = join(folder, '.zemro-backups');
  const kept = (await readdir(backups)).find((name) => name.includes('pre-restore'));
  assert.match(await readFile(join(backups, kept!), 'utf8'), /"latest"/, 'what was just typed is in the copy made before');
  await press('doUndo');
  await app.tells(/Nothing to undo/);
  await describe(1, 'after the restore');
  await until('work goes on', async () => (await descOnDisk(folder, 1)) === 'after the restore');
});

test('a copy of a film holds what was typed a moment before', async (t) => {
  const { app, folder, describe, notices, press } = await openBoard(t);
  const shelf = join(app.documents, 'Copies');
  await mkdir(shelf);
  await press('openCollectModal');
  await describe(0, 'just typed');
  app.dialogs.answers.push(shelf);
  await press('startProjectCollect');
  await app.tells('COLLECTED');
  assert.equal(await descOnDisk(join(shelf, basename(folder)), 0), 'just typed');
  assert.doesNotMatch(await notices(), /Collecting/);

  await press('openCollectModal');
  await press('startProjectCollect');
  await app.tells('Collection cancelled');
});
