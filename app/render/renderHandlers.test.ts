import assert from 'node:assert/strict';
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { openFilm } from '../../test/support/openFilm.ts';
import { testStudio } from '../../test/support/studio.ts';
import { renderHandlers } from './renderHandlers.ts';

test('learned styles are deleted by their own id, and no file is lost', async (t) => {
  const studio = await testStudio(t);
  const { listCutStyles, deleteCutStyle } = renderHandlers(studio);
  const file = join(studio.userData, 'learned-cut-styles.json');
  assert.deepEqual(await listCutStyles(), []);

  await writeFile(file, JSON.stringify([{ id: 'cs_1' }, { id: '5' }]));
  await deleteCutStyle(5 as never);
  await deleteCutStyle('cs_1');
  assert.deepEqual(await listCutStyles(), [{ id: '5' }]);

  await writeFile(file, '{ half a fi');
  assert.deepEqual(await listCutStyles(), []);
  assert.deepEqual(await deleteCutStyle('5'), { ok: true });
  const aside = (await readdir(studio.userData)).find((name) => name.includes('corrupt'))!;
  assert.equal(await readFile(join(studio.userData, aside), 'utf8'), '{ half a fi');
});

test('a style that can’t be deleted is told', async (t) => {
  const studio = await testStudio(t);
  const { deleteCutStyle } = renderHandlers(studio);
  await rm(studio.userData, { recursive: true });
  assert.equal((await deleteCutStyle('cs_1')).ok, false);
});

test('a cut is planned without rendering anything', async (t) => {
  const { cutPlan } = renderHandlers(await testStudio(t));
  assert.deepEqual(await cutPlan({ items: [] }), { ok: false, error: 'No shots' });
  const plan = await cutPlan({ key: 'drama', items: [{ id: 'a', duration: 4, beatId: 'b' }, { id: 'b', duration: 4, beatId: 'b' }] });
  assert.ok(plan.ok);
  assert.deepEqual(plan.items.map(({ id }) => id), ['a', 'b']);
  assert.deepEqual([plan.transition.type, plan.audio.normalize, plan.hardCutEdges], ['crossfade', true, [true]]);
});

test('Stop ends an export whose file dialog still waits', async (t) => {
  const studio = await testStudio(t);
  await openFilm(studio);
  const asked = new Promise<void>((shown) => {
    studio.platform.dialogs.saveFile = ({ signal }) =>
      new Promise((resolve) => {
        signal?.addEventListener('abort', () => resolve(null));
        shown();
      });
  });
  const { assembleFinalCut, cancelFinalCut } = renderHandlers(studio);
  const exporting = assembleFinalCut({ items: [{ id: 'a', src: 'a.png' }], width: 1920, height: 1080 });
  await asked;
  await cancelFinalCut();
  const answer = await exporting;
  assert.ok(!answer.ok && 'cancelled' in answer);
});
