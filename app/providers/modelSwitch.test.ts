/*
 * Holds modelInstead against the whole catalogue: a case gives the requested model, whether the
 * shot has references and the film's anchored model, and expects the key of the replacement, or
 * undefined where the requested model stays or has no fitting sibling.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { allModels, modelDefForKey, splitModelKey } from './index.ts';
import { modelInstead } from './modelSwitch.ts';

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
    // modelInstead looks for siblings only among entries of this provider, so it is read off the
    // requested key itself.
    const model = { ...modelDefForKey(requested)!, provider: splitModelKey(requested).providerId };
    assert.equal(modelInstead(allModels(), model, hasReferences, anchored)?.key, expected, `${requested} ${hasReferences} ${anchored}`);
  }
});
