/*
 * Counts the shots in the sample project's own file and compares them with SAMPLE_SHOTS, so that
 * changing one without the other fails here.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { test } from 'node:test';
import { countShots } from '../../../project/projectFile/counts.ts';
import type { Dict } from '../../../core/values.ts';
import { SAMPLE_SHOTS } from './sample.ts';

test('the sample film is announced with the shots it has', () => {
  const sample = readFileSync(new URL('../../../sample-project/zolt-project.json', import.meta.url), 'utf8');
  assert.equal(SAMPLE_SHOTS, countShots(JSON.parse(sample) as Dict));
});
