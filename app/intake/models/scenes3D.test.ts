import assert from 'node:assert/strict';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { sceneHandlers } from './scenes3D.ts';

test('a shot’s scene is stored and found again, and a damaged one is not taken for none', async (t) => {
  const studio = await testStudio(t);
  const { saveScene, loadScene } = sceneHandlers(studio);
  const scene = { version: 1, objects: [{ id: 'a' }] };
  assert.deepEqual([await saveScene('s1', scene), await loadScene('s1')], [{ ok: false }, null]);

  const film = await openFilm(studio);
  assert.equal(await loadScene('s1'), null);
  // Quick saves one after the other: the last one counts.
  const saves = [1, 2, 3].map((version) => saveScene('../s1', { ...scene, version }));
  for (const save of saves) assert.deepEqual(await save, { ok: true, path: 'scenes/s1.json' });
  assert.deepEqual(await loadScene('s1'), { ...scene, version: 3 });
  assert.deepEqual(await readdir(join(film, 'scenes')), ['s1.json']);
  assert.equal((await saveScene('s1', undefined)).ok, false);
  assert.match(await readFile(join(film, 'scenes/s1.json'), 'utf8'), /^\{\n {2}"version": 3,/);

  await writeFile(join(film, 'scenes/s1.json'), '{"version": 1,');
  const broken = await loadScene('s1');
  assert.match((broken as { __sceneError: string }).__sceneError, /JSON/);
  assert.deepEqual(await saveScene('/..', scene), { ok: false, error: 'Invalid shot id' });
  assert.deepEqual(await loadScene('/..'), { __sceneError: 'invalid scene id' });
});
