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
import type { FreeToolName } from '../toolTable.ts';
import { FREE_TOOLS } from './index.ts';

type Desk = { studio: TestStudio; turn: TestTurn; folder: string; ask(name: FreeToolName, input: Dict): Promise<ToolResult>; onDisk(): Promise<LoadedProject> };

async function desk(t: TestContext, services: Partial<Services> = {}): Promise<Desk> {
  const studio = await testStudio(t, { services: { ...SERVICES, ...services } });
  const folder = await openFilm(studio);
  const shots = [{ id: 'a', code: 'S01', src: 'a.png' }, { id: 'b', code: 'S02' }, { id: 'c', code: 'S03' }];
  const inserts = [{ id: 'i', code: 'S02B', insertAfter: 'b' }];
  const characters = [{ id: 'anna', name: 'Anna' }];
  await saveProject(folder, { acts: [{ id: 'act', title: 'One', layers: [{ id: 'l1', shots }, { id: 'l2', shots: inserts }] }], characters });
  const turn = await testTurn(folder);
  return { studio, turn, folder, ask: async (name, input) => FREE_TOOLS[name](input, turn, studio), onDisk: () => loadProject(folder) };
}

test('what is asked for stands in the film, in the turn and on the board', async (t) => {
  const { turn, ask, onDisk } = await desk(t);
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
    assert.deepEqual(turn.events.splice(0), [event], tool);
    assert.deepEqual(turn.ctx.proj!.acts, (await onDisk()).acts, tool);
  }
  const film = await onDisk();
  assert.deepEqual(boardShots(film).map(({ code, desc }) => [code, desc]), [['S01', 'A cold quay'], ['S03', 'A cold bridge'], ['S03_2', ''], ['S02B', '']]);
  assert.doesNotMatch(film.ai.image!.characterContext!, /above/);
});

test('a refusal and a film that is gone leave everything as it was', async (t) => {
  const { turn, ask, folder } = await desk(t);
  const before = await readFile(join(folder, PROJECT_FILE), 'utf8');
  const loaded = turn.ctx.proj;
  assert.match(String((await ask('set_shot_camera', { code: 'S09', camera: 'CU' })).error), /No shot matched/);
  assert.deepEqual([await readFile(join(folder, PROJECT_FILE), 'utf8'), turn.ctx.proj, turn.events], [before, loaded, []]);
  await rm(folder, { recursive: true });
  assert.match(String((await ask('set_shot_duration', { code: 'S01', seconds: 4 })).error), /Could not load the project: /);
  turn.ctx.folder = '';
  assert.match(String((await ask('set_look', { style: 'noir' })).error), /No project is open/);
});

test('a new director style can be used at once, and takes the place of none unasked', async (t) => {
  const { services, script } = await strictModels(t);
  const { turn, ask, studio, onDisk } = await desk(t, services);
  const wish = { name: 'Hard cuts', style: 'Music videos that never let a shot breathe.' };
  assert.match(String((await ask('create_director_preset', wish)).error), /No API key/);
  saveApiKey(studio, 'claude-key');
  const written = { text: JSON.stringify({ name: 'Music Video — hard cuts', description: 'Fast', systemPrompt: 'Cut.' }) };
  script.push(written, written, written, { text: '{"name":"!","systemPrompt":"Cut."}' });
  assert.deepEqual([(await ask('create_director_preset', wish)).id, turn.events.splice(0)], ['music-video-hard-cuts', [{ type: 'assets-changed', kind: 'presets' }]]);
  assert.equal((await ask('set_director_preset', { preset: 'Music Video — hard cuts' })).ok, true);
  assert.equal((await onDisk()).ai.preset, 'music-video-hard-cuts');
  assert.match(String((await ask('create_director_preset', wish)).error), /already exists/);
  assert.equal((await ask('create_director_preset', { ...wish, replace: true })).replaced, true);
  assert.match(String((await ask('create_director_preset', wish)).error), /no usable id/);
});
