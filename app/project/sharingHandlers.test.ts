import assert from 'node:assert/strict';
import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { bigFilm } from '../../test/support/bigFilm.ts';
import { showFilm } from '../../test/support/openFilm.ts';
import { testStudio } from '../../test/support/studio.ts';
import { beginSession } from '../session.ts';
import { saveProject } from './projectFile/index.ts';
import { sharingHandlers } from './sharingHandlers.ts';

test('copies and PDF stills come from the open film alone', async (t) => {
  const studio = await testStudio(t);
  const api = sharingHandlers(studio, async () => null);
  assert.deepEqual(await api.collectProject(), { ok: false, error: 'No project open' });
  assert.deepEqual(await api.pdfPrepareImages(['a.png']), {});

  const folder = join(studio.userData, 'Metro');
  const target = join(studio.userData, 'copies');
  for (const path of [folder, target]) mkdirSync(path);
  await saveProject(folder, bigFilm({ shots: 1 }));
  const still = sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } });
  const outside = join(studio.userData, 'outside.png');
  const inside = join(folder, '..still.png');
  for (const path of [outside, inside]) await still.toFile(path);
  beginSession(studio.session, { id: 1, username: 'ann', role: 'user', mustChangePw: false });
  showFilm(studio, folder);

  const images = await api.pdfPrepareImages(['../outside.png', outside, '..still.png', inside, 'missing.png']);
  assert.deepEqual(Object.keys(images), ['..still.png', inside]);

  studio.dialogAnswers.push(null, target);
  assert.deepEqual(await api.collectProject(), { ok: false, error: 'cancelled' });
  const copy = await api.collectProject({ leanImages: true });
  assert.ok(copy.ok && copy.stats.lean);
  assert.ok(existsSync(join(target, 'Metro', 'zolt-project.json')));
});
