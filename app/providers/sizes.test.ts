/*
 * Runs sizeFor and clipRatioFor over models of the catalogue, so these cases depend on the sizes
 * and ratios listed there as much as on the matching of shapes.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { allModels, videoModelDefForKey } from './index.ts';
import { clipRatioFor, sizeFor } from './sizes.ts';

test('a still keeps its shape whoever makes it', () => {
  // A size the model offers comes back untouched, else the nearest shape wins: 1920x1038 is about
  // 1.85 and lands on 16:9, about 1.78. "4K" tells no shape and gives the default.
  const cases: [model: string, ordered: string, size: string][] = [
    ['seedream-v5-edit', '4704*2016', '4704*2016'],
    ['gpt-image-2-edit', '1600*2848', '1440x2560'],
    ['gpt-image-2-edit', '4096*2304', '2560x1440'],
    ['nano-banana-pro-edit-ultra', '2304*4096', '9:16'],
    ['kie:nano-banana-2', '1440x2560', '9:16|2K'],
    ['freepik:mystic', '768*1344', 'social_story_9_16'],
    ['fal:uni-1-edit', '3:4', '1024*1280'],
    ['kie:nano-banana-2-1', '1920x1038', '16:9|2K'],
    ['gpt-image-2', '4K', '2560x1440'],
  ];
  for (const [key, ordered, size] of cases) assert.equal(sizeFor(allModels().find((model) => model.key === key)!, ordered), size, `${key} ${ordered}`);
});

test('a clip keeps the shape of its still', () => {
  // 2304x1728 is 4:3, and 16:9 is the closest this model has. An empty size gives undefined, as
  // does a model with no ratio to match.
  const cases: [model: string, still: string, ratio: string | undefined][] = [
    ['seedance-2-i2v', '1600x2848', 'adaptive'],
    ['kie:kling-4-i2v', '1600x2848', 'auto'],
    ['veo-3.1-i2v', '1600x2848', '9:16'],
    ['veo-3.1-i2v', '2304x1728', '16:9'],
    ['kie:kling-4-flash-i2v', '2048x872', '21:9'],
    // There is no still that the model could see.
    ['seedance-2-t2v', '1080x1920', '9:16'],
    ['hailuo-2.3-pro-i2v', '1600x2848', undefined],
    ['veo-3.1-i2v', '', undefined],
  ];
  for (const [key, still, ratio] of cases) assert.equal(clipRatioFor(videoModelDefForKey(key)!, still), ratio, `${key} ${still}`);
});
