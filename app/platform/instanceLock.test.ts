/*
 * Takes real locks to show that one copy at a time holds a user-data folder, that later ones get
 * the holder's answer, and that both release and a crash free it. Each test makes folder names of
 * its own, so runs do not meet.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { uid } from '../core/ids.ts';
import { takeInstanceLock } from './instanceLock.ts';

/**
 * At over 270 characters this is too long for a socket path, so the lock's name cannot contain it.
 * It is never created, as the lock must work without it.
 */
const freshFolder = (): string => join(tmpdir(), `zemro-never-made-${uid()}`, 'a folder whose path is long'.repeat(10));

test('a second start wakes the first, and can follow it', async () => {
  const userData = freshFolder();
  const first = await takeInstanceLock(userData, '', async (wish) => wish || 'I am hidden');
  assert.deepEqual(await takeInstanceLock(userData, '', () => assert.fail('the second was woken')), { says: 'I am hidden' });
  assert.deepEqual(await takeInstanceLock(userData, 'a word', () => ''), { says: 'a word' });
  const other = await takeInstanceLock(freshFolder(), '', () => '');
  assert.ok('release' in first && 'release' in other);
  first.release();
  const next = await takeInstanceLock(userData, '', () => '');
  assert.ok('release' in next);
  next.release();
  other.release();
  assert.ok(!existsSync(userData));
});

test('of many copies started at once, one follows a crashed copy', async (t) => {
  const userData = freshFolder();
  const script = `
    const { takeInstanceLock } = await import(${JSON.stringify(new URL('./instanceLock.ts', import.meta.url).href)});
    console.log('release' in (await takeInstanceLock(${JSON.stringify(userData)}, '', () => '')) ? 'taken' : 'refused');
    setInterval(() => undefined, 1000);`;
  // A process of its own can be killed without release running. Its interval keeps it alive, as
  // the lock's unref'd server would not.
  const crashed = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script]);
  t.after(() => crashed.kill('SIGKILL'));
  assert.equal(String((await once(crashed.stdout, 'data'))[0]), 'taken\n');
  crashed.kill('SIGKILL');
  await once(crashed, 'exit');

  // No winner is released before the count, so a second one would show.
  const locks = await Promise.all(Array.from({ length: 12 }, () => takeInstanceLock(userData, '', () => '')));
  const taken = locks.filter((lock) => 'release' in lock);
  assert.equal(taken.length, 1);
  taken[0]!.release();
});
