/*
 * Drives the tools that change a film through a session, as an agent would, and reads the JSON
 * that comes back. `atWork` gives each test a studio and session of its own, and the test then
 * creates a project that its later calls work on. Those calls build on each other, so moving one
 * changes what the next finds. Results are checked in the answers and, where it matters, in the
 * project loaded or read from disk. `NAMING` holds one row for each tool that writes or costs
 * money, and one test walks through all of them.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { mkdtemp, readdir, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { setImmediate as soon } from 'node:timers/promises';
import sharp from 'sharp';
import type { Dict } from '../../core/values.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject, PROJECT_FILE, saveProject } from '../../project/projectFile/index.ts';
import { picture } from '../../../test/support/media.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { createSession } from '../session.ts';
import type { TOOL_TABLE, ToolName } from '../toolTable.ts';
import { TOOLS } from './index.ts';

/**
 * Hands back just the calling function. The session lives as long as the test, and `t.after`
 * leaves it even when an assertion has thrown. Calls are numbered from 1, and each gets a signal
 * that doesn't fire unless the test passes its own as `gone`.
 */
async function atWork(t: TestContext) {
  const studio = await testStudio(t);
  const session = createSession({ films: studio.films, machine: async () => studio });
  t.after(() => session.leave());
  let calls = 0;
  return async (name: string, args: Dict = {}, gone = new AbortController().signal): Promise<Dict> => {
    const { content } = await session.run(TOOLS.find((one) => one.name === `zemro_${name}`)!, args, { id: (calls += 1), gone });
    // Refusals arrive the same way as results, as JSON in the first block, so a test looks for
    // `error` or `ok: false` and doesn't wait for an exception.
    return JSON.parse(content[0].text) as Dict;
  };
}

test('an agent makes a film from nothing, names its shots, casts and places them, and takes a still back', async (t) => {
  const call = await atWork(t);
  const { created } = (await call('create_project', { name: 'Fog', template: 'empty' })) as { created: { folder: string; acts: number } };
  // The empty template brings no act, so `add_shots` also has to make the place its shots go to;
  // the end of this test finds them in the first layer of the first act.
  assert.equal(created.acts, 0);
  assert.deepEqual((await call('add_shots', { shots: ['C01', { code: 'C02', desc: 'A door' }] })).codes, ['C01', 'C02']);
  // Codes are compared without regard to case: c01 collides with C01, and the message names the
  // tool that renames.
  assert.match(String((await call('add_shots', { shots: ['c01'] })).error), /already exists .* zemro_set_shot_code/);
  // A swap works only if the renames are judged together. One by one, the first would collide with
  // the C02 that is still there. Afterwards the shot described as "A door" is C01.
  assert.equal((await call('set_shot_code', { renames: [{ shot: 'C01', code: 'C02' }, { shot: 'C02', code: 'C01' }] })).changed, 2);

  // It is the `color` that is refused here: further down a name alone is enough to make Anna. The
  // next answer says `created`, so this call left no half-made character.
  assert.equal((await call('set_character', { name: 'Anna', color: '#fff' })).ok, false);
  assert.equal((await call('set_character', { name: 'Anna', description: 'Red coat' })).created, true);
  // The whole answer is compared, so a field added to it fails here. The shot was asked for as c02
  // and comes back as the film spells it.
  assert.deepEqual(await call('set_shot_characters', { shot: 'c02', characters: 'anna' }), { ok: true, updated: ['C02'], notFound: [], film: { name: 'Fog', folder: created.folder } });
  assert.equal((await call('set_shot_characters', { edits: [{ shot: 'c02', characters: 'anna' }] })).ok, true);
  const misspelt = await call('set_shot_characters', { shot: 'c02', characters: 'Ana' });
  assert.match(String(misspelt.error), /^Nothing was changed: nobody is called Ana\. zemro_list_characters/);
  assert.deepEqual(misspelt.unknown, ['Ana']);
  // A shot's code is also taken under `id`, and the camera size under `size` or `camera`, in
  // whatever case it is written.
  assert.equal((await call('set_shot_camera', { edits: [{ id: 'C01', size: 'pov' }, { shot: 'C02', camera: 'WS' }] })).ok, true);
  assert.match(String((await call('set_shot_camera', { code: 'C01', camera: 'WIDE' })).error), /Unknown camera size/);
  // A new prompt leaves the camera size alone, so the answer tells that WS stays and which tool
  // would change it.
  const prompted = await call('set_shot_prompt', { code: 'C02', prompt: 'A door in the fog' });
  assert.deepEqual(prompted.stays, [{ code: 'C02', camera: 'WS' }]);
  assert.match(String(prompted.note), /zemro_set_shot_camera/);
  assert.deepEqual((await call('set_shot_blocking', { shot: 'C02', blocking: '' })).cleared, ['C02']);
  assert.match(String((await call('set_look', { genre: 'nobody' })).note), /^Nothing was changed: there is no look "nobody"\. Known: .*horror/);
  assert.equal(((await call('set_film_grade', { grain: 20 })).grade as Dict).grain, 20);
  assert.match(String((await call('set_image_model', { model: 'Seedream' })).error), /needs a key for Atlas Cloud/);
  const musical = await call('set_project_brief', { kind: 'Musikvideo' });
  // `notes` is undefined because the brief's `tell` takes the notes out and names what was
  // substituted in their place.
  assert.deepEqual([musical.standIns, musical.notes], [['look', 'cut'], undefined]);
  assert.match(String(musical.nextStep), /zemro_set_look with `genre` "action"/);
  assert.equal((await call('set_shot_story', { shot: 'C01', story: '' })).story, 'cleared');

  const { folder } = created;
  await writeFile(join(folder, 'a.png'), await picture(1));
  // Text under a picture's name: the reference tools have to look at the content, since the ending
  // would let it through.
  await writeFile(join(folder, 'secret.png'), 'a private key');
  // An empty `code` counts as not given, so `shot` decides. The absolute path lies in the project
  // and is kept as a.png; secret.png is no picture and ../../a.png leads out of the folder, which
  // makes two rejected.
  const attached = await call('set_shot_references', { code: '', shot: 'C01', references: [join(folder, 'a.png'), 'secret.png', '../../a.png'] });
  assert.deepEqual([attached.references, (attached.rejected as object[]).length], [['a.png'], 2]);
  assert.equal((await call('add_character_reference', { character: 'anna', path: 'secret.png' })).ok, false);
  assert.equal((await call('add_character_reference', { character: 'anna', path: join(folder, 'a.png') })).added, 'a.png');

  const status = (await call('production_status', { versions: false })) as { totals: Dict; shots: Dict[] };
  // A reference is no still: C01 has a.png attached, and yet both shots count as lacking their
  // image.
  assert.deepEqual([status.totals.shots, status.totals.missingImage, status.shots[0]!.image], [2, 2, null]);
  assert.match(String((await call('use_shot_version', { code: 'C01', path: 'a.png' })).error), /not in this shot's history/);
  // Where both are given and differ, `shot` wins over `code`.
  assert.equal(((await call('get_shot', { shot: 'C01', code: 'C02' })).shot as Dict).code, 'C01');
  // These two are all the shots the film has. The refusal deletes neither, as the next call still
  // finds C01.
  assert.equal((await call('delete_shots', { shots: ['C01', 'C02'] })).ok, false);
  const { deleted, note } = await call('delete_shots', { shots: ['C01'] });
  assert.equal(deleted, 1);
  assert.match(String(note), /Backups/);

  // Read from disk, so that it shows what was saved: the misspelt name and the other refused calls
  // have not cost C02 its size or its character.
  const film = await loadProject(folder);
  assert.deepEqual(film.acts[0]!.layers[0]!.shots.map(({ code, cameraType, characters }) => [code, cameraType, characters.length]), [['C02', 'WS', 1]]);
});

/**
 * Keeps the names whose `effect` is 'writes' or 'paid'. The mapped type turns the others into
 * never, and indexing it by `ToolName` drops those from the union. As `NAMING` is a Record over
 * this type, a new tool of either kind doesn't compile until it has a row, if only an empty one.
 */
type Doing = { [Name in ToolName]: (typeof TOOL_TABLE)[Name]['effect'] extends 'writes' | 'paid' ? Name : never }[ToolName];

/** How each tool that changes or buys something names shots; none for those that never do, or by id alone. */
const NAMING: Readonly<Record<Doing, readonly Dict[]>> = {
  zemro_set_shot_prompt: [{ shot: '8A', prompt: 'x' }, { edits: [{ code: '8A', prompt: 'x' }] }],
  zemro_set_shot_motion: [{ code: '8A', prompt: 'x' }],
  zemro_set_shot_title: [{ code: '8A', title: 'x' }],
  zemro_set_shot_beat: [{ shots: ['8A', '8B'] }],
  zemro_set_shot_camera: [{ code: '8A', camera: 'CU' }],
  zemro_set_shot_location: [{ shots: ['8A'], location: '' }],
  zemro_set_shot_characters: [{ code: '8A', characters: ['Anna'] }],
  zemro_set_shot_duration: [{ code: '8A', seconds: 4 }],
  zemro_set_shot_blocking: [{ code: '8A', blocking: 'x' }],
  zemro_set_shot_vo: [{ code: '8A', line: 'x' }],
  zemro_set_shot_references: [{ code: '8A', references: ['a.png'] }, { code: '8B', references: '8A' }],
  zemro_set_film_grade: [{ shots: ['8A'], grain: 20 }],
  zemro_add_shots: [{ count: 1, after: '8A' }],
  zemro_set_shot_code: [{ shot: '8A', code: '9A' }],
  zemro_delete_shots: [{ shots: ['8A'] }],
  zemro_reorder_shots: [{ order: ['8A', '8B'] }],
  zemro_edit_shot_image: [{ code: '8A', instruction: 'Night', confirm: true }],
  zemro_lipsync_shots: [{ shots: ['8A'], confirm: true }],
  zemro_use_shot_version: [{ code: '8A', path: 'a.png' }],
  zemro_adopt_shot_image: [{ shot: '8A', path: 'a.png' }],
  zemro_adopt_shot_images: [{ items: [{ shot: '8A', path: 'a.png' }] }],
  zemro_adopt_shot_video: [{ shot: '8A', path: 'a.mp4' }],
  zemro_adopt_shot_videos: [{ items: [{ code: '8A', path: 'a.mp4' }] }],
  zemro_flip_shot_image: [{ shot: '8A' }],
  zemro_set_shot_story: [{ code: '8A', story: 'x' }],
  zemro_add_character_reference: [{ character: 'Anna', shot: '8A' }],
  zemro_generate_image: [], zemro_generate_video: [], zemro_generate_voiceover: [], zemro_generate_character_sheet: [], zemro_generate_location_sheet: [],
  zemro_set_look: [], zemro_set_cut_template: [], zemro_set_project_context: [], zemro_prune_empty_acts: [], zemro_set_character: [], zemro_delete_character: [],
  zemro_set_project_brief: [], zemro_export_film: [], zemro_set_image_model: [], zemro_assign_voice: [], zemro_set_director_preset: [],
  zemro_export_character_sheets: [], zemro_import_images_as_shots: [], zemro_import_shot_list: [], zemro_import_characters_from_project: [],
  zemro_import_locations_from_project: [], zemro_import_storyboard_pdf: [], zemro_import_script: [],
};

test('of shots that share a code, as a copied scene and its original do, no tool picks one or takes all', async (t) => {
  const call = await atWork(t);
  const { created: { folder } } = (await call('create_project', { name: 'Copied' })) as { created: { folder: string } };
  await writeFile(join(folder, 'a.png'), await picture(1));
  // `add_shots` refuses a code that exists, so this state is saved directly: a and copy are both
  // 8A, b is 8B.
  const shots = ['a', 'b', 'copy'].map((id) => ({ id, code: id === 'b' ? '8B' : '8A', src: 'a.png' }));
  await saveProject(folder, { acts: [{ id: 'act', layers: [{ id: 'l', shots }] }], characters: [{ id: 'anna', name: 'Anna' }] });
  const before = await readFile(join(folder, PROJECT_FILE), 'utf8');
  for (const [name, calls] of Object.entries(NAMING)) {
    for (const args of calls) {
      const answer = await call(name.replace('zemro_', ''), args);
      // Tools that take many edits put the refusal into a row of `results`, the others into the
      // answer itself, which the default stands for.
      const [row = answer] = (answer.results ?? []) as Dict[];
      // The message ends with the ids of the two shots, by which an agent can tell them apart. The
      // last argument shows which row of the table failed.
      assert.match(String(row.error), /^Several shots are called 8A, so nothing was done\. .*: a, copy\.$/, `${name} ${JSON.stringify(args)}`);
    }
  }
  // The text of the file is compared, so even a rewrite that keeps the meaning but changes the
  // wording would show.
  assert.equal(await readFile(join(folder, PROJECT_FILE), 'utf8'), before);
});

test('a folder of pictures becomes shots, people come from another film, and their pictures go out again', async (t) => {
  const call = await atWork(t);
  const pictures = await mkdtemp(join(tmpdir(), 'zemro-pictures-'));
  // The names test the order by number: as plain text 10 would come before 2, but the codes come
  // back as 2, 10 and 03B, the last taken from shot_03b.
  for (const name of ['10.png', 'shot_03b.jpg']) await writeFile(join(pictures, name), await picture(2));
  await sharp(await picture(2)).toFile(join(pictures, '2.tif'));
  await writeFile(join(pictures, 'notes.txt'), 'x');
  await writeFile(join(pictures, 'key.png'), 'a private key');

  const { created } = (await call('create_project', { name: 'Old' })) as { created: { folder: string } };
  const hangUp = new AbortController();
  const givenUp = call('import_images_as_shots', { path: pictures }, hangUp.signal);
  // Hanging up makes sense only once the import has begun, which the new folder shows. `soon` lets
  // the event loop turn between looks, so that the import gets on.
  while (!existsSync(join(created.folder, 'imports'))) await soon();
  hangUp.abort();
  // Folders of scans take longer than clients wait, and whoever asks again must neither begin anew nor have them twice.
  assert.match(String((await givenUp).error), /its work goes on/);
  const taken = await call('import_images_as_shots', { path: pictures });
  // notes.txt is passed over for its ending and listed as skipped; key.png looks like a picture,
  // cannot be read as one and counts as a failure.
  assert.deepEqual([taken.codes, taken.skipped, (taken.failures as object[]).length], [['2', '10', '03B'], ['notes.txt'], 1]);
  const shots = boardShots(await loadProject(created.folder));
  assert.equal(shots.length, 3);
  assert.match(shots[0]!.src, /^imports\/2.*\.jpg$/, 'the window shows no scans');
  // Four files have a picture's ending, so a limit of 1 leaves out 3. key.png is among them, as
  // the count doesn't depend on what is inside.
  assert.match(String((await call('import_images_as_shots', { path: pictures, limit: 1 })).leftOutNote), /^3 more .* the first ones again/);
  await call('set_character', { name: 'Anna' });
  assert.equal((await call('add_character_reference', { character: 'Anna', shot: '10' })).references, 1);

  // From here on the open film is New, while `created.folder` still points to Old, the source of
  // the import.
  await call('create_project', { name: 'New' });
  assert.match(String((await call('import_characters_from_project', { path: created.folder })).error), /all:true/);
  assert.deepEqual((await call('import_characters_from_project', { path: created.folder, all: true })).imported, ['Anna']);
  const out = join(pictures, 'out');
  await call('set_character', { name: 'Anna', rename: 'Anna / Bell' });
  const sheets = { targetDir: out, character: 'anna / bell' };
  const { film: _, ...exported } = await call('export_character_sheets', sheets);
  assert.deepEqual(exported, { ok: true, files: 1, characters: ['Anna / Bell'], targetDir: out, failures: [] });
  await call('export_character_sheets', sheets);
  const [folder, ...others] = await readdir(out);
  // The slash cannot be part of a folder's name and becomes an underscore. The second export adds
  // _0_2.png beside _0.png in the same folder and overwrites nothing.
  assert.deepEqual([folder, others, (await readdir(join(out, folder!))).sort()], ['Anna _ Bell', [], ['Anna _ Bell_0.png', 'Anna _ Bell_0_2.png']]);
});

test('the state of a film is told whatever it says of its stills, and nothing of files that are none', async (t) => {
  const call = await atWork(t);
  const { created: { folder } } = (await call('create_project', { name: 'Found' })) as { created: { folder: string } };
  // Stored as 40 by 20 with orientation 6, a quarter turn, so a viewer shows 20 by 40, and that is
  // the size the status has to tell.
  await sharp(await picture(1)).resize(40, 20).withMetadata({ orientation: 6 }).toFile(join(folder, 'a.png'));
  await writeFile(join(folder, '..', 'key.txt'), 'a private key');
  // A `ts` of 1e300 is beyond what a Date can hold, and formatting it with `toISOString` would
  // throw. With the 300 numbered ones there are 303 shots.
  const shots = [
    { code: 'A', src: 'a.png', versions: [{ path: 'a.png', ts: 1e300 }] }, { code: 'B', src: '../key.txt' }, { code: 'C', src: 'imports/mine.png' },
    ...Array.from({ length: 300 }, (_, index) => ({ code: `D${index}` })),
  ];
  await writeFile(join(folder, 'zolt-project.json'), JSON.stringify({ acts: [{ layers: [{ shots }] }] }));
  const status = (await call('production_status', { checksums: true })) as { shots: { image: Dict; origin: Dict }[]; totals: Dict };
  // The list ends at 300 shots, the totals count all 303. One file is missing, that of C: the path
  // of B leads to a file that exists, and the D shots name none.
  assert.deepEqual([status.shots.length, status.totals.shots, status.totals.imageFileMissing], [300, 303, 1]);
  assert.equal(status.shots[2]!.origin.kind, 'imported');
  // A, B, C and D0 to D296 fill the first 300, so asking after D296 gives the three that are left.
  assert.deepEqual(((await call('production_status', { after: 'D296' })).shots as Dict[]).map(({ code }) => code), ['D297', 'D298', 'D299']);
  // Of B, which is no picture, the agent hears that the file exists, but neither its size nor a
  // checksum, though checksums were asked for.
  assert.deepEqual(
    status.shots.slice(0, 2).map(({ image }) => [image.exists, image.width, image.height, typeof image.sha256]),
    [[true, 20, 40, 'string'], [true, undefined, undefined, 'undefined']],
  );
});
