/*
 * Runs the assistant's tools directly against a film on disk, without a model that chooses the
 * calls. `desk` prepares a studio, a saved film and a turn for each test. Calls within a test
 * share the project file, `turn.ctx.proj` and `turn.events`, so their order matters. The tests
 * compare what a tool answers with what the file, the turn and the events then hold, for successes
 * as well as refusals.
 */
import assert from 'node:assert/strict';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio, type TestStudio } from '../../../test/support/studio.ts';
import { strictModels } from '../../../test/support/strictModels.ts';
import { testTurn, type TestTurn } from '../../../test/support/turns.ts';
import { SERVICES, type Services } from '../../core/services.ts';
import type { Dict } from '../../core/values.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject, PROJECT_FILE, saveProject } from '../../project/projectFile/index.ts';
import type { LoadedProject } from '../../project/records.ts';
import { saveApiKey } from '../../settings/keyVault.ts';
import type { ToolResult } from '../types.ts';
import type { FreeToolName, TOOL_TABLE, ToolName } from '../toolTable.ts';
import { FREE_TOOLS, PAID_TOOLS } from './index.ts';

type Desk = { studio: TestStudio; turn: TestTurn; folder: string; ask(name: FreeToolName, input: Dict): Promise<ToolResult>; onDisk(): Promise<LoadedProject> };

async function desk(t: TestContext, services: Partial<Services> = {}): Promise<Desk> {
  // The given services replace single entries of the real ones; the others stay as they are.
  const studio = await testStudio(t, { services: { ...SERVICES, ...services } });
  const folder = await openFilm(studio);
  const shots = [{ id: 'a', code: 'S01', src: 'a.png' }, { id: 'b', code: 'S02' }, { id: 'c', code: 'S03' }];
  // The insert hangs on shot `b`, so that deleting S02 has an insert to re-anchor.
  const inserts = [{ id: 'i', code: 'S02B', insertAfter: 'b' }];
  const characters = [{ id: 'anna', name: 'Anna' }];
  // Saved before the turn is made from the folder; a later save reaches `turn.ctx.proj` only by
  // loading again.
  await saveProject(folder, { acts: [{ id: 'act', title: 'One', layers: [{ id: 'l1', shots }, { id: 'l2', shots: inserts }] }], characters });
  const turn = await testTurn(folder);
  return { studio, turn, folder, ask: async (name, input) => FREE_TOOLS[name](input, turn, studio), onDisk: () => loadProject(folder) };
}

test('what is asked for stands in the film, in the turn and on the board', async (t) => {
  const { turn, ask, onDisk } = await desk(t);
  // The rows work on one film in turn and build on each other. It starts with four shots, insert
  // included; deleting S02 leaves three, and adding one makes four again, the number that the last
  // row expects. The added shot asks for S03, which is taken, and so becomes S03_2. The first row
  // finds one shot by a code in lower case and one by its id.
  const cases: [tool: FreeToolName, input: Dict, told: RegExp, event: Dict][] = [
    ['set_shot_prompt', { edits: [{ code: 's01', prompt: 'A cold quay' }, { code: 'c', prompt: 'A cold bridge' }] }, /Prompts updated for S01, S03\. .* these shots/, { type: 'assets-changed', kind: 'prompt', shotIds: ['a', 'c'] }],
    ['set_shot_characters', { code: 'S02', characters: ['Anna'] }, /Retagged 1 shot \(1 changed\)/, { type: 'project-changed' }],
    ['set_shot_characters', { edits: [{ code: 'S01', characters: ['Zed'] }, { code: 'S02', characters: ['Anna'] }] }, /Left as they were, since nobody named for them exists: S01\./, { type: 'project-changed' }],
    ['set_look', { genre: 'nonsense' }, /nothing changed.*unknown.*Known: .*horror/, { type: 'project-changed' }],
    ['delete_shots', { shots: ['S02'] }, /Deleted 1 shot\(s\); 3 left, 1 insert\(s\) re-anchored\. .*Ctrl\+Z/, { type: 'project-changed' }],
    ['add_shots', { shots: [{ code: 'S03' }] }, /Their exact code\(s\): S03_2 \(id [0-9a-f]{16}\)/, { type: 'project-changed' }],
    ['set_film_grade', { preset: 'dravo-warm' }, /applied to the WHOLE film/, { type: 'assets-changed', kind: 'grade' }],
    ['set_project_context', { context: 'Anna, seen from above, wears a red coat.\nThe quay is wet.' }, /updated \(2 line\(s\)\).* 4 shot\(s\)/, { type: 'project-changed' }],
  ];
  for (const [tool, input, told, event] of cases) {
    const answer = await ask(tool, input);
    assert.match(String(answer.note), told);
    // `splice(0)` empties the list, so each row is held to exactly one event of its own.
    assert.deepEqual(turn.events.splice(0), [event], tool);
    // The turn must hold the same acts as the file, or the next tool would work on an outdated
    // film.
    assert.deepEqual(turn.ctx.proj!.acts, (await onDisk()).acts, tool);
  }
  const film = await onDisk();
  // Sums up all rows: the prompts stand as `desc`, S02 is gone, S03_2 follows S03, and the insert
  // outlives the shot it hung on.
  assert.deepEqual(boardShots(film).map(({ code, desc }) => [code, desc]), [['S01', 'A cold quay'], ['S03', 'A cold bridge'], ['S03_2', ''], ['S02B', '']]);
  // The viewpoint in the context line must not get into the text about the character.
  assert.doesNotMatch(film.ai.image!.characterContext!, /above/);
});

test('a refusal and a film that is gone leave everything as it was', async (t) => {
  const { turn, ask, folder } = await desk(t);
  const before = await readFile(join(folder, PROJECT_FILE), 'utf8');
  const loaded = turn.ctx.proj;
  assert.match(String((await ask('set_shot_camera', { code: 'S09', camera: 'CU' })).error), /No shot matched/);
  // A refusal must write nothing, leave the loaded film alone and emit no event.
  assert.deepEqual([await readFile(join(folder, PROJECT_FILE), 'utf8'), turn.ctx.proj, turn.events], [before, loaded, []]);
  // Only now is the folder removed, since the comparison above still reads the file.
  await rm(folder, { recursive: true });
  assert.match(String((await ask('set_shot_duration', { code: 'S01', seconds: 4 })).error), /Could not load the project: /);
  // An empty folder means that no film is open, which has to be told apart from a film that can't
  // be loaded.
  turn.ctx.folder = '';
  assert.match(String((await ask('set_look', { style: 'noir' })).error), /No project is open/);
});

/**
 * Tools whose `deed` is null become `never` and drop out of the union. `NAMING` is a record over
 * the rest, so the type check demands an entry for a new tool that does something, even if it is
 * an empty list.
 */
type Doing = { [Name in ToolName]: (typeof TOOL_TABLE)[Name]['deed'] extends null ? never : Name }[ToolName];

/** How each tool that does something names shots; none for those that never do. */
const NAMING: Readonly<Record<Doing, readonly Dict[]>> = {
  generate_images: [{ shots: ['8A'] }],
  edit_shot_image: [{ code: '8A', instruction: 'Night' }],
  generate_videos: [{ shots: ['8B', '8A'] }],
  generate_voiceovers: [{ shots: '8a' }],
  lipsync_shots: [{ shots: ['8A'] }],
  add_shots: [{ count: 1, after: '8A' }],
  delete_shots: [{ shots: ['8A'] }],
  reorder_shots: [{ shot: '8A', after: '8B' }, { shot: '8B', before: '8A' }, { order: ['8A', '8B'] }],
  set_shot_story: [{ code: '8A', story: 'x' }, { shots: [{ code: '8A', story: 'x' }] }],
  set_shot_prompt: [{ code: '8A', prompt: 'x' }, { edits: [{ code: '8B', prompt: 'x' }, { code: '8A', prompt: 'x' }] }],
  set_shot_motion: [{ code: '8A', prompt: 'x' }],
  set_shot_blocking: [{ code: '8A', prompt: 'x' }],
  set_shot_characters: [{ code: '8A', characters: ['Anna'] }],
  set_shot_location: [{ shots: ['8A'], location: 'Quay' }],
  set_shot_beat: [{ shots: ['8A', '8B'] }],
  set_shot_camera: [{ code: '8A', camera: 'CU' }],
  set_shot_title: [{ code: '8A', title: 'x' }],
  set_shot_vo: [{ code: '8A', line: 'x' }],
  set_shot_duration: [{ code: '8A', seconds: 4 }],
  set_shot_references: [{ code: '8A', references: ['8B'] }, { code: '8B', references: ['8A'] }],
  use_shot_version: [{ code: '8A', path: 'a.png' }],
  flip_shot_image: [{ shot: '8A' }],
  add_character_reference: [{ character: 'Anna', shot: '8A' }],
  set_film_grade: [{ shots: ['8A'], preset: 'dravo-warm' }],
  generate_character_sheet: [], generate_location_sheet: [], import_script: [], import_storyboard_pdf: [], attach_screenplay: [], import_shot_list: [],
  import_images_as_shots: [], import_characters_from_project: [], import_locations_from_project: [], prune_empty_acts: [], set_character: [],
  delete_character: [], export_character_sheets: [], assign_voice: [], set_look: [], set_project_context: [], set_cut_template: [],
  set_director_preset: [], create_director_preset: [], set_image_model: [], set_project_brief: [], create_project: [], export_film: [],
};

test('of shots that share a code, as a copied scene and its original do, no tool picks one or takes all', async (t) => {
  const { studio, turn, folder } = await desk(t);
  // `a` and `copy` are both called 8A, while `b` alone is 8B. The shots also have a picture and a
  // spoken line, so that a call has something to work on apart from the doubtful code.
  const shots = ['a', 'b', 'copy'].map((id) => ({ id, code: id === 'b' ? '8B' : '8A', desc: 'A quay', src: 'a.png', vo: 'Who is there?' }));
  await saveProject(folder, { acts: [{ id: 'act', layers: [{ id: 'l', shots }] }], characters: [{ id: 'anna', name: 'Anna' }], locations: [{ id: 'q', name: 'Quay' }] });
  // The turn was made before this film was saved, so it needs the new state by hand.
  turn.ctx.proj = await loadProject(folder);
  const before = await readFile(join(folder, PROJECT_FILE), 'utf8');
  for (const [name, calls] of Object.entries(NAMING)) {
    // An empty list in `NAMING` means no call at all for that tool.
    for (const input of calls) {
      const answer = await { ...FREE_TOOLS, ...PAID_TOOLS }[name as Doing](input, turn, studio);
      // Paid tools wrap a refusal in `answer`, free ones return it as it is. A paid tool that came
      // back with `confirm` instead would have no `error` and fail the match.
      const told = 'answer' in answer ? (answer.answer as ToolResult) : (answer as ToolResult);
      // The sentence must end with the ids of both shots, which tell them apart where the code
      // can't. It names the code as 8A even for the call that asks for `8a`.
      assert.match(String(told.error), /^Several shots are called 8A, so nothing was done\. .*: a, copy\.$/, `${name} ${JSON.stringify(input)}`);
    }
  }
  // Compared once after all calls: a single write by one of them would show here.
  assert.equal(await readFile(join(folder, PROJECT_FILE), 'utf8'), before);
});

test('a new director style can be used at once, and takes the place of none unasked', async (t) => {
  const { services, script } = await strictModels(t);
  const { turn, ask, studio, onDisk } = await desk(t, services);
  const wish = { name: 'Hard cuts', style: 'Music videos that never let a shot breathe.' };
  // Refused before a model is asked: the script still has no reply at this point.
  assert.match(String((await ask('create_director_preset', wish)).error), /No API key/);
  saveApiKey(studio, 'claude-key');
  const written = { text: JSON.stringify({ name: 'Music Video — hard cuts', description: 'Fast', systemPrompt: 'Cut.' }) };
  // One reply for each of the four calls that follow: the first saves, the second is refused
  // because the style exists, the third replaces it, and the fourth has a name that leaves no id.
  // The refused calls use up a reply too, since the id is known only after it.
  script.push(written, written, written, { text: '{"name":"!","systemPrompt":"Cut."}' });
  // The elements are evaluated from left to right, so the events are taken after the call has
  // ended. The id follows the name in the reply, not the "Hard cuts" of the wish.
  assert.deepEqual([(await ask('create_director_preset', wish)).id, turn.events.splice(0)], ['music-video-hard-cuts', [{ type: 'assets-changed', kind: 'presets' }]]);
  // Works in the same turn without loading anything anew, because the tool has refreshed the
  // turn's presets.
  assert.equal((await ask('set_director_preset', { preset: 'Music Video — hard cuts' })).ok, true);
  assert.equal((await onDisk()).ai.preset, 'music-video-hard-cuts');
  assert.match(String((await ask('create_director_preset', wish)).error), /already exists/);
  assert.equal((await ask('create_director_preset', { ...wish, replace: true })).replaced, true);
  assert.match(String((await ask('create_director_preset', wish)).error), /no usable id/);
});
