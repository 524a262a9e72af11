import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { hasOwnPhoto } from '../../film/cast/sheetPictures.ts';
import { PROJECT_FILE, type Character } from '../../project/records.ts';
import { loadProject, saveProject } from '../../project/projectFile/index.ts';
import { castHandlers } from './castHandlers.ts';
import { importLocationsFrom, scanProjectLocations } from './takeOver.ts';

async function atDesk(t: TestContext, project: object = {}) {
  const studio = await testStudio(t);
  const film = await openFilm(studio);
  const outside = join(dirname(film), 'outside');
  await mkdir(outside);
  await saveProject(film, { name: 'Film', acts: [], ...project });
  const people = async (): Promise<Character[]> => (await loadProject(film)).characters;
  return { studio, film, outside, people, cast: castHandlers(studio) };
}

const paper = sharp({ create: { width: 40, height: 30, channels: 3, background: '#336699' } });

/** The smallest bitmap: one blue pixel. */
const BITMAP = Buffer.from('424d3a0000000000000036000000280000000100000001000000010018000000000004000000130b0000130b00000000000000000000ff000000', 'hex');

test('a change keeps what it does not name, and whoever goes also leaves the shots', async (t) => {
  const shots = [{ id: 'one', characters: ['mara', 'tom'] }, { id: 'two', characters: ['mara'] }, { id: 'three', code: 'S3', desc: 'Mara runs' }, { id: 'four', desc: 'Mara waits' }, { id: 'five', code: 'S5', vo: 'Run, Mara!' }];
  const { cast, film, people } = await atDesk(t, {
    acts: [{ id: 'a', layers: [{ id: 'l', shots }] }],
    characters: [{ id: 'mara', name: 'Mara', voiceId: 'v1', references: ['refs/a.jpg'] }, { id: 'tom', name: 'Tom' }],
  });
  await cast.saveCharacter({ id: 'mara', description: 'red coat' });
  const added = await cast.saveCharacter({ name: 'Nela' });
  assert.match(added.ok ? added.id : '', /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]$/);
  const [mara, , nela] = await people();
  assert.deepEqual([mara!.voiceId, mara!.description, mara!.references], ['v1', 'red coat', ['refs/a.jpg']]);
  assert.deepEqual([nela!.name, nela!.color, nela!.references], ['Nela', '#00F0FF', []]);

  assert.deepEqual(await cast.saveCharacter({ id: 'mara', name: 'Lena' }), { ok: true, id: 'mara', promptsWithOldName: ['S3', '“Mara waits”'], linesWithOldName: ['S5'] });

  assert.deepEqual(await cast.deleteCharacter('mara'), { ok: true });
  const { acts } = await loadProject(film);
  assert.deepEqual(acts[0]!.layers[0]!.shots.map(({ characters }) => characters), [['tom'], [], [], [], []]);
});

test('pictures of somebody go to the one whom the shots know, unless there are some already', async (t) => {
  const { cast, people } = await atDesk(t, {
    characters: [{ id: 'mara', name: 'Mara', description: 'red coat' }, { id: 'tom', name: 'Tom', references: ['tom.jpg'] }, { id: 'ida', name: 'Ida' }],
  });
  for (const name of ['MARA', 'Tom', 'Ida']) await cast.saveCharacter({ name, description: 'from the sheet', references: [`${name}_SHEET.jpg`] });
  assert.deepEqual((await people()).map(({ name, description, references }) => [name, description, ...references]), [
    ['Mara', 'red coat', 'MARA_SHEET.jpg'], ['Tom', '', 'tom.jpg'], ['Ida', 'from the sheet', 'Ida_SHEET.jpg'], ['Tom', 'from the sheet', 'Tom_SHEET.jpg'],
  ]);
  // A few typed fields make nobody anew who was deleted meanwhile.
  assert.equal((await cast.saveCharacter({ id: 'gone', description: 'x' })).ok, false);
  assert.equal((await people()).length, 4);
});

test('picked photos become pictures that window and models can read, under names of their own', async (t) => {
  const { cast, film, outside, people, studio } = await atDesk(t, { characters: [{ id: 'mara', name: 'Mara Vell' }] });
  const file = (name: string): string => join(outside, name);
  await paper.clone().tiff().toFile(file('Scan.tif'));
  await paper.clone().jpeg().toFile(file('me_SHEET.jpg'));
  await writeFile(file('dot.bmp'), BITMAP);
  await writeFile(file('phone.heic'), '\0\0\0 ftypheic and no more');
  const whole = await paper.clone().resize(900).png().toBuffer();
  await writeFile(file('half.png'), whole.subarray(0, whole.length / 2));

  studio.dialogAnswers.push(['Scan.tif', 'phone.heic', 'half.png', 'dot.bmp', 'me_SHEET.jpg'].map(file));
  const answer = await cast.pickCharacterRef('mara');
  assert.ok(answer.ok && !answer.cancelled);
  assert.deepEqual(answer.addedPaths, ['characters/mara_vell_0_Scan.jpg', 'characters/mara_vell_3_dot.png', 'characters/mara_vell_4_me_SHEET.jpg']);
  assert.deepEqual(answer.failed.map(({ error }) => error), ['“phone.heic” can’t be taken in: save it as JPEG.', '“half.png” can’t be read as a picture.']);
  for (const path of answer.addedPaths) await sharp(await readFile(join(film, path))).stats();

  // A number may come up again once a photo was taken away.
  await cast.removeCharacterRef('mara', 'characters/mara_vell_0_Scan.jpg');
  await cast.removeCharacterRef('mara', 'characters/mara_vell_3_dot.png');
  await writeFile(join(film, 'characters/mara_vell_1_me_SHEET.jpg'), 'older');
  studio.dialogAnswers.push([file('me_SHEET.jpg')], []);
  await cast.pickCharacterRef('mara');
  assert.deepEqual((await people())[0]!.references, ['characters/mara_vell_4_me_SHEET.jpg', 'characters/mara_vell_1_2_me_SHEET.jpg']);
  assert.equal(await readFile(join(film, 'characters/mara_vell_1_me_SHEET.jpg'), 'utf8'), 'older');
  assert.deepEqual(await cast.pickCharacterRef('mara'), { ok: true, addedPaths: [], cancelled: true });
});

async function otherFilm(film: string, project: object, files: string[]): Promise<string> {
  const folder = join(dirname(film), 'other');
  for (const name of files) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), `GIF8 ${name}`);
  }
  await writeFile(join(folder, PROJECT_FILE), JSON.stringify({ name: 'Other', acts: [], ...project }));
  return folder;
}

test('people come over from another film with their pictures, and nothing outside its folder is read', async (t) => {
  const { cast, film, outside, people, studio } = await atDesk(t, { characters: [{ id: 'a', name: 'anna' }] });
  await writeFile(join(outside, 'secret.jpg'), 'secret');
  const references = ['ai-generated/x_SHEET.jpg', 'a/front.PNG', '../outside/secret.jpg', join(outside, 'secret.jpg'), 'C:\\secret.jpg', 'gone.jpg'];
  const characters = [
    { id: 'one', name: 'Anna', color: '#123456', voiceId: 'v', lora: 'l', references },
    { id: 'two', name: 'Tom' }, { id: 'three', name: 'Tom' }, { id: 'four', name: 'Eve' },
  ];
  const other = await otherFilm(film, { characters }, references.slice(0, 2));
  const before = await readFile(join(other, PROJECT_FILE));

  studio.dialogAnswers.push(other, film, outside, null);
  const scanned = await cast.pickCharSourceProject();
  assert.ok(scanned.ok && !scanned.cancelled);
  assert.deepEqual(scanned.characters.map(({ name, refCount, exists }) => [name, refCount, exists]), [['Anna', 6, true], ['Tom', 0, false], ['Tom', 0, false], ['Eve', 0, false]]);
  assert.match(JSON.stringify(await cast.pickCharSourceProject()), /pick a DIFFERENT one/);
  assert.match(JSON.stringify(await cast.pickCharSourceProject()), /zolt-project\.json is missing/);
  assert.deepEqual(await cast.pickCharSourceProject(), { ok: true, cancelled: true });

  const answer = await cast.importCharsFromProject({ folder: other, ids: ['one'], names: [' TOM ', 'nobody'] });
  assert.ok(answer.ok);
  assert.deepEqual([answer.imported, answer.copied, answer.missingCount, answer.notFound], [['anna', 'Tom', 'Tom (2)'], 2, 4, ['nobody']]);
  const [anna] = await people();
  assert.deepEqual(anna!.references, ['characters/anna_a_0_SHEET.jpg', 'characters/anna_a_1.PNG']);
  assert.equal(await readFile(join(film, anna!.references[0]!), 'utf8'), `GIF8 ${references[0]}`);
  assert.deepEqual([anna!.color, anna!.lora, anna!.voiceId ?? null], ['#00F0FF', 'l', null]);
  // By now there are pictures of Anna, so this is another one.
  const again = await cast.importCharsFromProject({ folder: other, ids: ['one'] });
  assert.deepEqual(again.ok && again.imported, ['Anna (2)']);

  assert.match(JSON.stringify(await cast.importCharsFromProject({ folder: other, names: ['Ann'] })), /Nothing imported/);
  assert.equal((await people()).length, 4);
  assert.deepEqual(await readFile(join(other, PROJECT_FILE)), before);
  assert.deepEqual((await readdir(other)).sort(), ['a', 'ai-generated', PROJECT_FILE]);
});

test('the sheet of somebody from another film is no photo of them', async (t) => {
  const { cast, film, people } = await atDesk(t);
  const references = ['ai-generated/charsheet-lisa-1a_SHEET.jpg', 'ai-generated/charsheet-lisa-1a_front.jpg'];
  const other = await otherFilm(film, { characters: [{ id: 'one', name: 'Lisa', references }] }, references);
  assert.ok((await cast.importCharsFromProject({ folder: other, ids: ['one'] })).ok);
  const taken = (await people()).find(({ name }) => name === 'Lisa')!.references;
  assert.deepEqual([taken, hasOwnPhoto(taken)], [references.map((path) => path.replace('ai-generated', 'characters')), false]);
});

test('plates of a place keep the view that ends their names', async (t) => {
  const { film } = await atDesk(t);
  const plates = ['ai-generated/diner_establishing.jpg', 'ai-generated/plain.jpg'];
  const other = await otherFilm(film, { locations: [{ id: 'd', name: 'Diner', references: plates }] }, plates);
  for (const exists of [false, true]) {
    const scanned = await scanProjectLocations(film, other);
    assert.deepEqual(scanned.ok && scanned.locations.map((one) => [one.exists, one.plateCount]), [[exists, 2]]);
    assert.equal((await importLocationsFrom(film, { folder: other, all: true })).ok, true);
  }
  const { locations } = await loadProject(film);
  assert.deepEqual(locations.map(({ name, references }) => [name, references]), [
    ['Diner', plates], ['Diner (2)', ['ai-generated/diner_2_establishing.jpg', 'ai-generated/plain_2.jpg']],
  ]);
});

test('pictures of the cast go out as copies, and what can’t go is named', async (t) => {
  const { cast, film, outside, studio } = await atDesk(t, {
    characters: [
      { id: 'a', name: 'Mara / Vell', references: ['a.jpg', '../outside/a.jpg', 'gone.jpg'] },
      { id: 'b', name: 'Tom', references: ['a.jpg'] }, { id: 'c', name: 'Eve' },
    ],
  });
  await writeFile(join(film, 'a.jpg'), 'GIF8 mine');
  await writeFile(join(outside, 'a.jpg'), 'theirs');
  studio.dialogAnswers.push(outside, outside, null);
  const failures = [{ file: '../outside/a.jpg', why: 'lies outside the project' }, { file: 'gone.jpg', why: 'no longer exists' }];
  assert.deepEqual(await cast.exportCharacterSheet({ charId: 'a' }), { ok: true, targetDir: outside, files: 1, characters: 1, names: ['Mara / Vell'], failures });
  assert.deepEqual([await readFile(join(outside, 'a.jpg'), 'utf8'), await readFile(join(outside, 'a_2.jpg'), 'utf8')], ['theirs', 'GIF8 mine']);
  assert.deepEqual(await cast.exportCharacterSheet(), { ok: true, targetDir: outside, files: 2, characters: 2, names: ['Mara / Vell', 'Tom'], failures });
  assert.deepEqual([await readdir(join(outside, 'Mara_Vell')), await readdir(join(outside, 'Tom'))], [['a.jpg'], ['a.jpg']]);
  assert.deepEqual(await cast.exportCharacterSheet({ charId: 'a' }), { ok: false, cancelled: true });
  assert.match(JSON.stringify(await cast.exportCharacterSheet({ charId: 'c' })), /None of those characters have reference images/);
});
