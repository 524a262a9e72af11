import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { test } from 'node:test';
import { filmAtWork } from '../../test/support/filmAtWork.ts';
import { collectToFolder } from '../project/collectToFolder.ts';
import { loadProject } from '../project/projectFile/index.ts';
import { renderHandlers } from '../render/renderHandlers.ts';
import { SHOT_VERSION_CAP } from './shotGen/history.ts';
import { stillHandlers } from './stillHandlers.ts';

const SECRET = '-----BEGIN OPENSSH PRIVATE KEY-----';

test('a film from somebody else neither changes, deletes nor takes along what lies outside it', async (t) => {
  const versions = Array.from({ length: SHOT_VERSION_CAP }, (_, index) => ({ path: `ai-generated/letter${index}.txt` }));
  const { studio, folder, providers } = await filmAtWork(t, [
    { id: 'one', code: 'S01', desc: 'A lighthouse in the rain', duration: `${'1'.repeat(300_000)}x`, versions },
    { id: 'two', code: 'S02', desc: 'A harbour', references: ['key.png'], _thumb: '../home/id_key', src: 'key.png', video: 'list.mp4' },
  ]);
  const home = join(dirname(await realpath(folder)), 'home');
  await mkdir(home, { recursive: true });
  t.after(() => rm(home, { recursive: true, force: true }));
  const own = ['id_key', '.profile', ...versions.map(({ path }) => path.slice('ai-generated/'.length))];
  for (const name of own) await writeFile(join(home, name), SECRET);
  const asItWas = async (): Promise<void> => {
    assert.deepEqual((await readdir(home)).filter((name) => !name.endsWith('.jpg')).sort(), own.toSorted());
    for (const name of own) assert.equal(await readFile(join(home, name), 'utf8'), SECRET);
  };
  await rm(join(folder, 'ai-generated'), { recursive: true, force: true });
  await symlink(home, join(folder, 'ai-generated'), 'junction');
  await symlink(join(home, 'id_key'), join(folder, 'key.png'));
  for (const name of ['zolt-project.json.tmp', '.zemro-lock.tmp', '.zemro-recovered.tmp']) await symlink(join(home, '.profile'), join(folder, name));
  await writeFile(join(folder, 'list.mp4'), `#EXTM3U\n#EXTINF:1,\n${join(home, 'id_key')}\n#EXT-X-ENDLIST\n`);

  await loadProject(folder);
  const requests = stillHandlers(studio);
  assert.ok((await requests.generateImage({ shotId: 'one', modelKey: 'seedream-v5-lite' })).ok);
  await requests.generateImage({ shotId: 'two', modelKey: 'nano-banana-pro-edit-ultra' });
  assert.ok(!JSON.stringify(providers.orders).includes(btoa(SECRET).slice(0, 20)));
  await asItWas();

  const target = join(studio.userData, 'handed-on');
  await mkdir(target);
  for (const leanImages of [true, false]) {
    const collected = await collectToFolder(folder, target, { leanImages, includeBackups: true });
    assert.ok(collected.ok);
    assert.ok(collected.stats.missing.some(({ path, reason }) => path === 'key.png' && reason.startsWith('left out')));
    for (const entry of await readdir(collected.dest, { recursive: true, withFileTypes: true })) {
      if (entry.isFile()) assert.ok(!(await readFile(join(entry.parentPath, entry.name), 'utf8')).includes(SECRET), entry.name);
    }
  }

  studio.dialogAnswers.push(join(target, 'film.mp4'));
  const film = await renderHandlers(studio).assembleFinalCut({ items: [{ id: 'two', video: 'list.mp4', src: 'key.png', duration: 1 }] });
  assert.ok(!film.ok || film.notices.length > 0, JSON.stringify(film));
  await asItWas();
});
