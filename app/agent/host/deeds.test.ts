/*
 * Feeds sample tool results to journalFromResult and compares each whole entry strictly, so an
 * extra key fails as much as a missing one.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Dict } from '../../core/values.ts';
import { journalFromResult } from './deeds.ts';

test('the journal hears how much was done to which shots, and nothing of what was not done', () => {
  // A numeric skipped, as in the first row, still leaves a deed, while skipped: true, needsIntake
  // or a tool that only lists gives undefined. The camera row shows an entry named by its code, or
  // by its id where it has no code.
  const cases: [tool: string, result: Dict, deed: Dict | undefined][] = [
    ['generate_images', { generated: 10, skipped: 2, generatedShots: ['S01'], model: 'seedream', anchored: false }, { t: 'gen_images', ok: true, n: 10, shots: ['S01'], model: 'seedream', anchor: false }],
    ['import_script', { imported: true, shots: 22, file: 'fog.fdx' }, { t: 'import_script', ok: true, n: 22, shots: [], note: 'fog.fdx' }],
    ['import_script', { imported: true, partial: true, shots: 9 }, { t: 'import_script', ok: true, n: 9, part: true, shots: [] }],
    ['set_shot_camera', { updated: [{ code: 'S01' }, { id: 'b' }] }, { t: 'set_camera', ok: true, n: 2, shots: ['S01', 'b'] }],
    ['edit_shot_image', { edited: 1, shot: 'S07', file: 'a.jpg' }, { t: 'edit_image', ok: true, n: 1, shots: ['S07'], note: 'a.jpg' }],
    ['generate_character_sheet', { charactersCreated: 2, characters: [{}, {}] }, { t: 'char_sheet', ok: true, n: 2, shots: [] }],
    ['generate_videos', { error: 'No key' }, { t: 'gen_videos', ok: false, n: 0, shots: [], err: 'No key' }],
    ['generate_images', { skipped: true, note: 'user declined' }, undefined],
    ['import_script', { needsIntake: true }, undefined],
    ['list_shots', { count: 3 }, undefined],
  ];
  // The tool name is the assertion's message; a name that stands in several rows doesn't tell
  // which of them failed.
  for (const [tool, result, deed] of cases) assert.deepEqual(journalFromResult(tool, result), deed, tool);
});
