import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { modelsFor, suggestedFor, suggestedMode, type Mode } from './choice.ts';

test('a dialog begins with the way that uses most of a shot, and with the model that leads it', () => {
  const model = (key: string, mode: Mode, cost: number) => ({ key, mode, cost }) as VideoModelEntry;
  const models = [model('dear', 'i2v', 3), model('cheap', 'i2v', 1), model('refs', 'ref2v', 2), model('text', 't2v', 1)];
  assert.deepEqual(modelsFor(models, 'i2v').map(({ key }) => key), ['cheap', 'dear']);
  assert.equal(suggestedFor(models, 'i2v')?.key, 'dear');
  const cases: [list: VideoModelEntry[], hasStill: boolean, hasCast: boolean, mode: Mode][] = [
    [models, true, true, 'ref2v'], [models, true, false, 'i2v'], [models, false, true, 't2v'],
    [models.slice(0, 2), true, true, 'i2v'], [models.slice(0, 2), false, false, 'i2v'],
  ];
  for (const [list, hasStill, hasCast, mode] of cases) assert.equal(suggestedMode(list, hasStill, hasCast), mode);
});
