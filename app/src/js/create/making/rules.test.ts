/*
 * Pins down how an aspect is read from a size's text or pixels, how sizes are filtered by it, and
 * how a clip's length is worded.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SIZE_CONFIGS } from '../../../../providers/sizes.ts';
import { durLabel } from './lengths.ts';
import { imRatioOf, imRatios, imSizesFor } from './sizes.ts';

const seedream = { sizes: SIZE_CONFIGS.seedream.list, defaultSize: '2848*1600' };

test('the aspects that a model knows are read out of its sizes', () => {
  assert.deepEqual(imRatios(seedream), ['16:9', '21:9', '4:3', '1:1', '9:16']);
  assert.deepEqual(imSizesFor(seedream, '16:9').map(({ v }) => v), ['2848*1600', '4096*2304']);
  assert.equal(imSizesFor(seedream, '21:9')[0]!.v, '4704*2016');
  // No size here is 5:4, so the whole list comes back instead of an empty one.
  assert.equal(imSizesFor(seedream, '5:4').length, seedream.sizes.length);
  // 1344 and 768 share the divisor 192, which gives 7:4; "auto" has no digits and so no shape.
  const cases = [['1344*768', '', '7:4'], ['1024X1024', 'Square', '1:1'], ['auto', 'Automatic', ''], ['16:9', '16:9 Widescreen (2K)', '16:9']];
  for (const [v, t, ratio] of cases) assert.equal(imRatioOf({ v: v!, t: t! }), ratio, v);
});

test('the length of a clip is named, or that of each shot, or the model’s own', () => {
  assert.deepEqual([durLabel({ durations: null }, 3), durLabel({ durations: [5] }, 0), durLabel({ durations: [5] }, 5)], ['MODELLVORGABE', 'JE SHOT', '5 SEK']);
});
