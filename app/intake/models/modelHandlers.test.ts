/*
 * Runs the model handlers on real files below a test studio's folders, with the answers of the
 * dialogs queued beforehand. The first test follows models through import, replacement, listing
 * and removal; the second brings a pack into a library that already holds a model. The last checks
 * the choice of category by name alone.
 */
import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { picture } from '../../../test/support/media.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { detectCategory } from './category.ts';
import { modelHandlers } from './modelHandlers.ts';

/**
 * Only names the places; the pack and library folders are not created here. The pack lies beside
 * the user data, so it is outside the library. The put function makes the missing parent folders
 * of each file it writes.
 */
async function atDesk(t: TestContext) {
  const studio = await testStudio(t);
  const pack = join(studio.userData, '..', 'City Pack');
  const library = join(studio.userData, '3d-library');
  const put = async (path: string, content: string | Buffer): Promise<string> => {
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, content);
    return path;
  };
  return { studio, pack, library, put, models: modelHandlers(studio) };
}

test('models come into the library, are listed with their pictures, and go again', async (t) => {
  const { studio, pack, library, put, models } = await atDesk(t);
  assert.deepEqual(await models.list3DLib(), []);
  const car = await put(join(pack, 'Car.GLB'), 'glTF 1');
  const lamp = await put(join(pack, 'lamp.gltf'), '{ "asset": {} }');
  const fake = await put(join(pack, 'tree.glb'), 'version https://git-lfs');
  // One answer for each import below, in this order; the empty one stands for a cancelled dialog.
  studio.dialogAnswers.push([car, fake, lamp], [car], [fake], []);
  // The fake has the right extension but not the content of a model, so it fails while its two
  // neighbours come in.
  const failed = [{ name: 'tree.glb', error: '“tree.glb” is not a 3D model.' }];
  assert.deepEqual(await models.import3DLib(), { ok: true, count: 2, names: ['Car.GLB', 'lamp.gltf'], failed });
  // The same name is imported again with new content, which must replace the earlier copy.
  await writeFile(car, 'glTF 2');
  assert.equal((await models.import3DLib()).ok, true);
  assert.equal(await readFile(join(library, 'Car.GLB'), 'utf8'), 'glTF 2');
  assert.deepEqual(await models.import3DLib(), { ok: false, error: failed[0]!.error });
  assert.deepEqual(await models.import3DLib(), { ok: false, error: 'cancelled' });

  const thumb = join(library, '_thumbs', 'Car.png');
  assert.deepEqual(await models.save3DThumb('x/Car.GLB', 'data:image/png;base64,iVBORw=='), { ok: true, path: thumb });
  assert.deepEqual(await models.save3DThumb('Car.GLB', 'data:image/png;base64,'), { ok: false });
  // Sorted here because the listing keeps the order of the folder read, which is not promised.
  const listed = (await models.list3DLib()).toSorted((a, b) => (a.name < b.name ? -1 : 1));
  // The sizes are byte counts of what was written: “glTF 2” has 6, and the lamp's JSON has 15.
  assert.deepEqual(listed, [
    { name: 'Car.GLB', path: join(library, 'Car.GLB'), size: 6, thumb, category: 'vehicles' },
    { name: 'lamp.gltf', path: join(library, 'lamp.gltf'), size: 15, thumb: null, category: 'lights' },
  ]);

  // None of these ends in a model extension, so each is refused before anything is deleted.
  for (const name of ['..', '', '_thumbs', '../settings.json']) assert.equal((await models.remove3DLib(name)).ok, false);
  assert.deepEqual(await models.remove3DLib('../../City Pack/Car.GLB'), { ok: true });
  // Only the last part of the path counted, so the library's copy went and the source in the pack
  // is untouched.
  assert.equal(await readFile(car, 'utf8'), 'glTF 2');
  // The picture went with its model, while the emptied folder of pictures stays.
  assert.deepEqual((await readdir(library, { recursive: true })).sort(), ['_thumbs', 'lamp.gltf']);
});

test('a pack adds what the library lacks', async (t) => {
  const { studio, pack, library, put, models } = await atDesk(t);
  const elsewhere = join(studio.userData, 'my models');
  await put(join(elsewhere, 'car.glb'), 'glTF mine');
  // The setting moves the library; the default folder must then stay uncreated, as checked further
  // down.
  studio.database.setSetting('lib3DDir', elsewhere);
  await put(join(pack, 'pack.json'), '{ "name": "City" }');
  // Each file holds its own path as content, which later tells which of the two tree.glb was
  // taken.
  for (const name of ['car.glb', 'a/tree.glb', 'b/tree.glb', '.trash/old.glb']) await put(join(pack, name), `glTF ${name}`);
  await put(join(pack, 'b/fake.glb'), 'no model');
  await put(join(pack, '_thumbs/tree.png'), await picture(1));
  await put(join(studio.userData, 'key.txt'), 'sk-secret');
  // A link in place of a picture: the text it leads to must not arrive among the library's
  // pictures.
  await symlink(join(studio.userData, 'key.txt'), join(pack, '_thumbs/car.png'));
  await mkdir(join(studio.userData, 'empty'));

  studio.dialogAnswers.push(pack, join(studio.userData, 'empty'), join(studio.userData, 'gone'), null);
  // Of the pack, a/tree.glb is added. The library's own car.glb and the second tree.glb make the
  // two skipped, and fake.glb fails. The model below .trash appears in no count.
  assert.deepEqual(await models.importPack3D(), {
    ok: true, count: 1, skipped: 2, failed: [{ name: 'fake.glb', error: '“fake.glb” is not a 3D model.' }],
    manifest: { name: 'City' }, folderName: 'City Pack',
  });
  assert.equal(await readFile(join(elsewhere, 'car.glb'), 'utf8'), 'glTF mine');
  assert.equal(await readFile(join(elsewhere, 'tree.glb'), 'utf8'), 'glTF a/tree.glb');
  assert.deepEqual(await readdir(join(elsewhere, '_thumbs')), ['tree.png']);
  assert.deepEqual(await readdir(library).catch(() => null), null);

  const gone = `Could not read the folder: Not found: ${join(studio.userData, 'gone')}`;
  // These match the three answers still queued: an empty folder, one that does not exist, and a
  // cancelled dialog.
  for (const error of ['No GLB/GLTF files found in folder', gone, 'cancelled']) {
    assert.deepEqual(await models.importPack3D(), { ok: false, error });
  }
});

test('a model is filed by the first word its name holds', () => {
  // The order of the rows decides: “Cameraman” holds both man and camera, and characters come
  // first. Words also match inside others, as car does in “scarf”. “Red Lamp” meets red before
  // lamp, and “chair” holds none, which leaves props.
  const cases = {
    'Cameraman.glb': 'characters', 'scarf.glb': 'vehicles', 'Red Lamp.glb': 'cameras', 'flashlight.gltf': 'lights', 'chair.glb': 'props',
  };
  for (const [name, category] of Object.entries(cases)) assert.equal(detectCategory(name), category, name);
});
