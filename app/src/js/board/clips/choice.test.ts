import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { lengthNear, modelsFor, suggestedFor, suggestedMode, type Mode } from './choice.ts';

test('a clip is as long as its shot, as far as the model can do that', () => {
  const any = Array.from({ length: 12 }, (_, index) => index + 4);
  const cases: [lengths: number[], usual: number | null, wanted: number, length: number][] = [
    [[4, 6, 8], 8, 5, 4], [[4, 6, 8], 8, 7, 8], [[4, 6, 8], 8, 20, 8], [[4, 6, 8], 8, 0, 8], [[4, 6, 8], null, 7, 6],
    [any, 5, 3, 4], [any, 5, 12, 12], [[5, 10], 5, 8, 10],
  ];
  for (const [lengths, usual, wanted, length] of cases) {
    assert.equal(lengthNear(lengths, wanted, usual), length, JSON.stringify([lengths, usual, wanted]));
  }
});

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
