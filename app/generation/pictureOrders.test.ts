import assert from 'node:assert/strict';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { showFilm } from '../../test/support/openFilm.ts';
import { filmAtWork } from '../../test/support/filmAtWork.ts';
import { gate } from '../../test/support/gate.ts';
import { picture } from '../../test/support/media.ts';
import { isFile } from '../files/exists.ts';
import { changeProject, loadProject } from '../project/projectFile/index.ts';
import { RAHMEN_VOR } from '../providers/imageEdit.ts';
import { pictureOrders } from './pictureOrders.ts';
import { takeBought } from './shotGen/history.ts';

const EDIT = 'gpt-image-2-edit';

test('a rebuild sends its base first, leaves the shot alone unless told, and leaves nothing behind', async (t) => {
  const { providers, studio, folder, shotNow } = await filmAtWork(t, [{ id: 'one', code: 'S01', src: 'refs/a.jpg' }]);
  await mkdir(join(folder, 'refs'));
  for (const name of ['a', 'b']) await writeFile(join(folder, `refs/${name}.jpg`), await picture(1));
  const temp = join(studio.userData, 'temp');
  await mkdir(temp);
  studio.platform.folders.temp = temp;
  const { editImage } = pictureOrders(studio);
  const wish = { shotId: 'one', modelKey: EDIT, instruction: 'make the sky red', baseImage: 'refs/a.jpg' };

  const refusals: [change: object, error: RegExp][] = [
    [{ instruction: ' x ' }, /too short/],
    [{ modelKey: 'seedream-v5-lite' }, /Pick an EDIT model/],
    [{ baseImage: 'data:text/html;base64,AAAA' }, /Bad base image/],
    [{ baseImage: 'refs/none.jpg' }, /Base image not found/],
  ];
  for (const [change, error] of refusals) assert.match(JSON.stringify(await editImage({ ...wish, ...change })), error);
  assert.equal(providers.orders.length, 0);

  const upright = await sharp(await picture(2)).rotate(90).toBuffer();
  const base = `data:image/png;base64,${upright.toString('base64')}`;
  const variant = await editImage({ ...wish, baseImage: base, extraRefs: ['refs/b.jpg', 'refs/none.jpg', 'refs/b.jpg'] });
  assert.ok(variant.ok, JSON.stringify(variant));
  assert.match(variant.relativePath, /^ai-generated\/s01_one_edit_\d+\.jpg$/);
  const { input } = providers.orders[0]!;
  assert.equal(input.prompt, `${RAHMEN_VOR}make the sky red`);
  assert.deepEqual([(input.images as string[]).length, input.size], [2, '1024x1536']);
  assert.deepEqual(await readdir(temp), []);
  assert.equal((await shotNow()).src, 'refs/a.jpg');
  const paid = async (): Promise<number> => (await loadProject(folder)).budget.total;
  const once = await paid();
  assert.ok(once > 0);

  const replaced = await editImage({ ...wish, replaceShot: true });
  assert.ok(replaced.ok);
  assert.equal((await shotNow()).src, replaced.relativePath);
  assert.equal(await paid(), 2 * once);

  providers.asked.length = 0;
  const deletion = gate();
  providers.next('poll', { until: deletion.opened });
  const making = editImage(wish);
  await providers.once('poll');
  const before = await shotNow();
  await changeProject(folder, ({ acts }) => void (acts[0]!.layers[0]!.shots = []));
  deletion.open();
  const homeless = await making;
  assert.ok(!homeless.ok && homeless.bought);
  const back = structuredClone(before);
  takeBought(back, homeless.bought);
  assert.deepEqual([back.src, back.versions.at(-1)?.path, back.versions.at(-1)?.kind], [before.src, homeless.relativePath, 'edit']);
});

test('a picture for no shot is paid by the film it was made for, and by no other', async (t) => {
  const { providers, studio, folder } = await filmAtWork(t, []);
  const { generateAsset } = pictureOrders(studio);
  const wish = { prompt: 'an empty harbour', modelKey: 'seedream-v5-lite', kind: 'plate' };
  const made = await generateAsset(wish);
  assert.ok(made.ok, JSON.stringify(made));
  assert.match(made.relativePath, /^ai-generated\/plate_asset_\w+\.jpg$/);
  const { total } = (await loadProject(folder)).budget;
  assert.ok(total > 0);

  providers.asked.length = 0;
  const change = gate();
  providers.next('poll', { until: change.opened });
  const making = generateAsset(wish);
  await providers.once('poll');
  showFilm(studio, `${folder}-2`);
  change.open();
  const late = await making;
  assert.ok(!late.ok && late.relativePath);
  assert.match(late.error, /^Project changed while/);
  assert.ok(await isFile(join(folder, late.relativePath)));
  assert.equal((await loadProject(folder)).budget.total, total);
});
