import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject, saveProject } from '../../project/projectFile/index.ts';
import { patchShot, saveGenPatch } from './persist.ts';

test('results land on their shots however many come at once, and not at all where they cannot be attached', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-results-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  const ids = Array.from({ length: 12 }, (_, index) => `s${index}`);
  const shots = ids.map((id) => ({ id, code: id }));
  await saveProject(folder, { name: 'Film', acts: [{ id: 'a', title: 'A', layers: [{ id: 'l', shots }] }] });

  const answers = await Promise.all(ids.map((id) => patchShot(folder, id, (shot) => void (shot.src = `ai-generated/${id}.png`))));
  assert.ok(answers.every(({ ok }) => ok));
  assert.deepEqual(boardShots(await loadProject(folder)).map(({ src }) => src), ids.map((id) => `ai-generated/${id}.png`));

  const { _rev } = await loadProject(folder);
  assert.deepEqual(await patchShot(folder, 'gone', () => undefined), { ok: false, error: 'Target shot was deleted.' });
  const half = await saveGenPatch(folder, (project) => {
    project.name = 'Half a change';
    throw new Error('No place for it');
  });
  assert.deepEqual(half, { ok: false, error: 'No place for it' });
  assert.equal((await loadProject(folder))._rev, _rev);
});
