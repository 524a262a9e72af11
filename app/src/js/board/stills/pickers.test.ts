/*
 * Renders the model and size pickers to text and reads the labels and the selected values back out
 * of it. The models are copies of one real provider entry with a few fields replaced, so a test
 * names just what its outcome depends on.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { allModels } from '../../../../providers/index.ts';
import type { ImageModelEntry } from '../../../../providers/types.ts';
import { modelOptions, sizeOptions } from './pickers.ts';

const [sample] = allModels(['atlas']);
const model = (key: string, changes: Partial<ImageModelEntry> = {}): ImageModelEntry => ({ ...sample!, key, label: key, mode: 'text2img', ...changes });

test('models stand by family, cheapest first, and show no price', () => {
  const models = [
    model('paint-dear', { family: 'paint', cost: 3 }),
    model('flux-dear', { family: 'flux', cost: 2 }),
    model('paint-edit', { family: 'paint', cost: 1, mode: 'edit' }),
    // Works from words as well as from pictures.
    model('flux-cheap', { family: 'flux', cost: 0.5, maxRefs: 8 }),
  ];
  const options = modelOptions(models, 'flux-dear').toString();
  // Takes group labels and options in the order they stand in the markup. An option yields its
  // attributes as well as its text, so the place of “selected” is compared too.
  const shown = [...options.matchAll(/label="(.*?)"|<option (.*?)<\//g)].map(([, label, option]) => label ?? option);
  assert.deepEqual(shown, [
    'FLUX', 'value="flux-cheap" >flux-cheap · REF', 'value="flux-dear" selected>flux-dear',
    'paint', 'value="paint-edit" >paint-edit · REF', 'value="paint-dear" >paint-dear',
  ]);
});

test('a size stays chosen where the next model has it, else the shape of the film decides', () => {
  const square = { v: '1*1', t: 'Square' };
  const wide = { v: '2*1', t: 'Wide' };
  const models = [model('a', { sizes: [square, wide], defaultSize: '2*1' }), model('b', { sizes: [], defaultSize: '' })];
  const chosen = (key: string, size: string, usual = ''): string => /value="([^"]+)" selected/.exec(sizeOptions(models, key, size, usual).toString())?.[1] ?? '';
  assert.equal(chosen('a', '1*1'), '1*1');
  assert.equal(chosen('a', 'gone'), '2*1');
  // A square film picks 1*1 here, although the model's own default is 2*1.
  assert.equal(chosen('a', 'gone', '1080x1080'), '1*1');
  // A model that lists no sizes still gets the usual one to choose.
  assert.match(sizeOptions(models, 'b', '', '').toString(), /2848×1600/);
});
