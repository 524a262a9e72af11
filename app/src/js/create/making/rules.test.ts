import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SIZE_CONFIGS } from '../../../../providers/sizes.ts';
import { durLabel, snapDur } from './lengths.ts';
import { imDefaultSize, imRatioOf, imRatios, imSizesFor } from './sizes.ts';

const seedream = { sizes: SIZE_CONFIGS.seedream.list, defaultSize: '2848*1600' };

test('the aspects that a model knows are read out of its sizes', () => {
  assert.deepEqual(imRatios(seedream), ['16:9', '21:9', '4:3', '1:1', '9:16']);
  assert.deepEqual(imSizesFor(seedream, '16:9').map(({ v }) => v), ['2848*1600', '4096*2304']);
  assert.equal(imSizesFor(seedream, '21:9')[0]!.v, '4704*2016');
  assert.equal(imSizesFor(seedream, '5:4').length, seedream.sizes.length);
  const cases = [['1344*768', '', '7:4'], ['1024X1024', 'Square', '1:1'], ['auto', 'Automatic', ''], ['16:9', '16:9 Widescreen (2K)', '16:9']];
  for (const [v, t, ratio] of cases) assert.equal(imRatioOf({ v: v!, t: t! }), ratio, v);
});

test('a model begins with its usual size, or with its first', () => {
  assert.equal(imDefaultSize(seedream), '2848*1600');
  assert.equal(imDefaultSize({ ...seedream, defaultSize: '4K' }), '2848*1600');
  assert.equal(imDefaultSize({ sizes: [], defaultSize: '4K' }), '');
});

test('a clip gets the length closest to the wish that its model makes', () => {
  const cases: [durations: number[] | null, wish: number, length: number | undefined][] = [
    [[4, 6, 8], 5, 4], [[4, 6, 8], 7, 6], [[4, 6, 8], 20, 8], [[5, 10], 7.5, 5], [[5, 10], 3, 5], [null, 3, 3], [null, 0, undefined], [[], 0, undefined],
  ];
  for (const [durations, wish, length] of cases) assert.equal(snapDur({ durations }, wish), length, JSON.stringify([durations, wish]));
  assert.deepEqual([durLabel({ durations: null }, 3), durLabel({ durations: [5] }, 0), durLabel({ durations: [5] }, 3)], ['MODELLVORGABE', 'JE SHOT', '5 SEK']);
});
