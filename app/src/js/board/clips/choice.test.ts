/*
 * Checks which mode and which model a clip dialog starts with, on a small catalogue where the
 * cheapest i2v model is not the first.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { modelsFor, suggestedFor, suggestedMode, type Mode } from './choice.ts';

test('a dialog begins with a clip of the shot’s still, and with the model that leads the others', () => {
  const model = (key: string, mode: Mode, cost: number) => ({ key, mode, cost }) as VideoModelEntry;
  const models = [model('dear', 'i2v', 3), model('cheap', 'i2v', 1), model('refs', 'ref2v', 2), model('text', 't2v', 1)];
  assert.deepEqual(modelsFor(models, 'i2v').map(({ key }) => key), ['cheap', 'dear']);
  assert.equal(suggestedFor(models, 'i2v')?.key, 'dear');
  // Without a t2v model, a shot without a still falls back to i2v. Without i2v, t2v wins over
  // ref2v, although ref2v comes first in that list.
  const cases: [list: VideoModelEntry[], hasStill: boolean, mode: Mode][] = [
    [models, true, 'i2v'], [models, false, 't2v'], [models.slice(0, 2), false, 'i2v'], [models.slice(2), true, 't2v'],
  ];
  for (const [list, hasStill, mode] of cases) assert.equal(suggestedMode(list, hasStill), mode);
});
