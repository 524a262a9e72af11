import assert from 'node:assert/strict';
import { test } from 'node:test';
import { allModels, modelDefForKey, splitModelKey } from './index.ts';
import { modelInstead } from './modelSwitch.ts';
import { sizeFor } from './sizes.ts';

test('a model that can’t do with what a shot has hands over to a sibling of its own provider', () => {
  const cases: [requested: string, hasReferences: boolean, anchored: string, expected: string | undefined][] = [
    ['seedream-v5-lite', false, '', undefined],
    ['seedream-v5-lite', true, '', 'seedream-v5-edit'],
    ['seedream-v5-lite', true, 'gpt-image-2-edit', 'gpt-image-2-edit'],
    // A key is good for its own provider only.
    ['seedream-v5-lite', true, 'kie:seedream-5-5-image-to-image', 'seedream-v5-edit'],
    ['seedream-v5-edit', true, '', undefined],
    ['kie:seedream-5-5-image-to-image', false, '', 'kie:seedream-5-5-text-to-image'],
    ['kie:z-image', true, '', undefined],
  ];
  for (const [requested, hasReferences, anchored, expected] of cases) {
    const model = { ...modelDefForKey(requested)!, provider: splitModelKey(requested).providerId };
    assert.equal(modelInstead(allModels(), model, hasReferences, anchored)?.key, expected, `${requested} ${hasReferences} ${anchored}`);
  }
});

test('a still keeps its shape whoever makes it', () => {
  const cases: [model: string, ordered: string, size: string][] = [
    ['seedream-v5-edit', '4704*2016', '4704*2016'],
    ['gpt-image-2-edit', '1600*2848', '1440x2560'],
    ['gpt-image-2-edit', '4096*2304', '2560x1440'],
    ['nano-banana-pro-edit-ultra', '2304*4096', '9:16'],
    ['kie:nano-banana-2', '1440x2560', '9:16|2K'],
    ['freepik:mystic', '768*1344', 'social_story_9_16'],
    ['fal:uni-1-edit', '3:4', '1024*1280'],
  ];
  for (const [key, ordered, size] of cases) assert.equal(sizeFor(allModels().find((model) => model.key === key)!, ordered), size, `${key} ${ordered}`);
});
