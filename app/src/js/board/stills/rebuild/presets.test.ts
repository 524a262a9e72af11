/*
 * Checks how stored presets are read, extended and cut to their limit.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { presetsIn, withPreset } from './presets.ts';

test('presets are kept beside the built-in ones, and a damaged list begins anew', () => {
  const names = (stored: string): string[] => presetsIn(stored).map(({ name }) => name);
  const own = withPreset('', { name: 'Own', text: 'foggy' });
  assert.deepEqual(names(own), ['Photoreal', 'Keep identity', 'Background only', 'Filmic grade', 'Own']);
  // Broken JSON, no list, an empty list and entries without usable words: each gives the four
  // built-in presets.
  for (const damaged of ['{', '{}', '[]', '[null, {"name":"x"}]']) assert.equal(names(damaged).length, 4, damaged);

  // Five presets and 60 more make 65; the oldest 15 go, which are the first five and “0” to “9”.
  const full = Array.from({ length: 60 }, (_, index) => ({ name: `${index}`, text: 'words' })).reduce(withPreset, own);
  assert.deepEqual([names(full).length, names(full)[0], names(full).at(-1)], [50, '10', '59']);
});
