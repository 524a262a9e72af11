import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { testStudio } from '../../../test/support/studio.ts';
import { scriptPickHandlers } from './pickScript.ts';

test('a chosen script comes with its text, or with why it has none', async (t) => {
  const studio = await testStudio(t);
  const { pickScript } = scriptPickHandlers(studio);
  const path = join(studio.userData, 'Film.fountain');
  const old = join(studio.userData, 'Film.doc');
  await writeFile(path, 'INT. METRO - NIGHT\nMara waits.');
  await writeFile(old, 'x');
  studio.dialogAnswers.push([path], [old], []);
  const stats = { words: 6, lines: 2, chars: 30, estTokens: 8 };
  const text = 'INT. METRO - NIGHT\nMara waits.';
  assert.deepEqual(await pickScript(), { ok: true, path, text, stats, name: 'Film.fountain' });
  const error = '.doc format is not supported — please save as .docx and try again.';
  assert.deepEqual(await pickScript(), { ok: false, error, path: old, name: 'Film.doc' });
  assert.deepEqual(await pickScript(), { ok: false, cancelled: true });
});
