/*
 * Checks how director styles are kept as files: which id a name turns into, when a save replaces a
 * style and when it adds a numbered one, and how unreadable files and built-in styles are treated.
 * The store takes its folder as an argument, so tests that write pass a temporary one and can also
 * plant or read files there directly. Steps within a test build on one another, because earlier
 * saves decide later ids.
 */
import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { BUILTIN_PRESETS, SCHEMA_INSTRUCTION } from '../film/directorPrompts/index.ts';
import { deleteCustomPrompt, getAllPresets, getPreset, listCustomPrompts, savePreset } from './presetStore.ts';

/**
 * The path does not exist yet, so the store has to create the folder itself; its parent is removed
 * after the test.
 */
function presetFolder(t: TestContext): string {
  const parent = mkdtempSync(join(tmpdir(), 'presets-'));
  t.after(() => rmSync(parent, { recursive: true }));
  return join(parent, 'director-prompts');
}

test('every built-in style ends with one copy of the output format, and horror comes first', () => {
  const presets = getAllPresets(null);
  assert.equal(presets[0]?.id, 'zolt-horror-dop');
  for (const { id, systemPrompt } of presets) {
    assert.ok(systemPrompt.startsWith('Du bist') && systemPrompt.endsWith(SCHEMA_INSTRUCTION), id);
    // One occurrence splits the prompt into two parts; a second copy would make three.
    assert.equal(systemPrompt.split('WICHTIG — OUTPUT-FORMAT:').length, 2, id);
  }
});

test('a new style replaces its namesake, a different name gets an id of its own, an edit stays in place', (t) => {
  const folder = presetFolder(t);
  const save = (name: string, systemPrompt = name, id = ''): string => savePreset(folder, id, { name, systemPrompt });

  assert.equal(save('Noir Night'), 'noir-night');
  assert.equal(save('Noir Night', 'second'), 'noir-night');
  assert.equal(getPreset(folder, 'noir-night')?.systemPrompt, 'second');
  // Colon and space each become a hyphen, which gives a free id. `Noir/Night` and `Noir+Night`
  // both come out as `noir-night`, which is taken, so they get the next free numbers.
  assert.equal(save('Noir: Night'), 'noir--night');
  assert.equal(save('Noir/Night'), 'noir-night-2');
  assert.equal(save('Noir+Night'), 'noir-night-3');
  assert.equal(save('Noir/Night', 'replaced'), 'noir-night-2');
  // Neither character may stand in an id, so both names shrink to `-` and only the number tells
  // them apart.
  assert.equal(save('夜'), '-');
  assert.equal(save('朝'), '--2');
  assert.equal(save('Day for Night', 'renamed', 'noir-night'), 'noir-night');
  assert.equal(getPreset(folder, 'noir-night')?.name, 'Day for Night');

  assert.equal(save('x'.repeat(70)), 'x'.repeat(60));
  // Cut to 60 letters the id is taken, so 58 are kept to make room for `-2`.
  assert.equal(save('x'.repeat(71)), `${'x'.repeat(58)}-2`);

  const before = readdirSync(folder);
  assert.throws(() => save('Music Video'), /already a built-in style called "Music Video"/);
  assert.throws(() => save('Mine', 'mine', 'classic-drama'), /"Classic Drama"/);
  assert.throws(() => save('  '), /no usable id/);
  assert.deepEqual(readdirSync(folder), before);
});

test('broken and foreign files are passed over, and none of them is overwritten', (t) => {
  const folder = presetFolder(t);
  assert.equal(getAllPresets(folder).length, Object.keys(BUILTIN_PRESETS).length);
  savePreset(folder, '', { name: 'Good', systemPrompt: 'Du bist …' });
  writeFileSync(join(folder, 'broken.json'), '{"name":');
  writeFileSync(join(folder, 'note.txt'), '{}');
  // This file is listed, yet its id still leads to the built-in style, and saving a style named
  // Mine does not adopt it.
  writeFileSync(join(folder, 'classic-drama.json'), '{"name":"Mine"}');
  mkdirSync(join(folder, 'folder.json'));

  const listed = listCustomPrompts(folder).map((preset) => preset.id);
  assert.deepEqual(listed.sort(), ['classic-drama', 'good']);
  assert.equal(getPreset(folder, 'classic-drama')?.custom, false);
  assert.equal(savePreset(folder, '', { name: 'Broken', systemPrompt: 'x' }), 'broken-2');
  assert.equal(savePreset(folder, '', { name: 'Mine', systemPrompt: 'x' }), 'mine');
  assert.equal(readFileSync(join(folder, 'broken.json'), 'utf8'), '{"name":');
});

test('deleting stays inside the folder and leaves built-in styles alone', (t) => {
  const folder = presetFolder(t);
  savePreset(folder, '', { name: 'Good', systemPrompt: 'x' });
  const outside = join(folder, '..', 'outside.json');
  writeFileSync(outside, '{}');
  assert.equal(deleteCustomPrompt(folder, 'zolt-horror-dop'), false);
  // The first two fail the id pattern and never reach the disk, the third has no file; the answer
  // is true all the same.
  for (const id of ['../outside', '..\\outside', 'never-saved', 'good']) assert.equal(deleteCustomPrompt(folder, id), true, id);
  assert.equal(readFileSync(outside, 'utf8'), '{}');
  assert.deepEqual(readdirSync(folder), []);
});
