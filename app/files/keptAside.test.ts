import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { forgetAside, keepAside, keptAside } from './keptAside.ts';

test('answers that can’t be written are known all the same, and written with the next one', async (t) => {
  const parent = await mkdtemp(join(tmpdir(), 'kept-aside-'));
  t.after(() => rm(parent, { recursive: true, force: true }));
  const order = { folder: join(parent, 'away'), kind: 'script-import', source: '0123456789abcdef', print: 'one' };
  await keepAside(order, ['first']);
  assert.deepEqual(await keptAside(order), ['first']);
  await mkdir(order.folder);
  await keepAside(order, ['first', 'second']);
  assert.deepEqual([await keptAside(order), (await readdir(order.folder)).length], [['first', 'second'], 1]);

  await rm(order.folder, { recursive: true });
  await keepAside(order, ['third']);
  await forgetAside(order);
  assert.deepEqual(await keptAside(order), []);
});
