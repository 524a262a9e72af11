/*
 * Runs the provider table against its real catalogues, without a network call or an API key. One
 * half follows single keys from the text before the colon to a provider and on to a model
 * definition; the other half walks the merged lists and checks that what they offer can be
 * ordered. The expectations name concrete keys, ids and sizes, so a change to a catalogue can fail
 * here although no lookup code was touched.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  allModels,
  allVideoModels,
  cheapestForFamily,
  detectProviderFromKey,
  keyStorageFile,
  modelDefForKey,
  providerForModelKey,
  splitModelKey,
  videoModelDefForKey,
  videoProviderForModelKey,
} from './index.ts';
import { familyForId } from './models.ts';
import { resolveSizeForId } from './sizes.ts';

// A key without a colon belongs to atlas. Provider and model are looked up separately, so a
// mistyped model still finds its provider while its definition is undefined.
test('a key finds its provider and its model', () => {
  const cases: [key: string | undefined, provider: string | undefined, id: string | undefined][] = [
    ['seedream-v5-lite', 'atlas', 'bytedance/seedream-v5.0-lite'],
    ['atlas:seedream-v5-lite', 'atlas', 'bytedance/seedream-v5.0-lite'],
    ['fal:flux-dev', 'fal', 'fal-ai/flux/dev'],
    ['kie:gpt-image-2-text-to-image', 'kie', 'gpt-image-2-text-to-image'],
    ['Seedream-v5-lite', 'atlas', undefined],
    ['elsewhere:flux-dev', undefined, undefined],
    ['constructor', 'atlas', undefined],
    ['', 'atlas', undefined],
    [undefined, 'atlas', undefined],
  ];
  for (const [key, provider, id] of cases) {
    assert.deepEqual([providerForModelKey(key)?.id, modelDefForKey(key)?.id], [provider, id], String(key));
  }
  // Only the first colon separates; later ones stay part of the local key.
  assert.deepEqual(splitModelKey('kie:a:b'), { providerId: 'kie', localKey: 'a:b' });
  // The same local key is sold under different ids, so the prefix alone decides which one is
  // ordered.
  assert.equal(videoModelDefForKey('kie:seedance-2-i2v')?.id, 'bytedance/seedance-2');
  assert.equal(videoModelDefForKey('seedance-2-i2v')?.id, 'bytedance/seedance-2.0/image-to-video');
  // The key is a valid image key, but fal has no entry among the video adapters.
  assert.equal(videoProviderForModelKey('fal:flux-dev'), undefined);
});

test('catalogues are merged in the order of their providers, without retired models', () => {
  // A Set keeps the order of first appearance, so the result shows which provider's models come
  // first.
  const providersOf = (models: { provider: string }[]) => [...new Set(models.map(({ provider }) => provider))];
  assert.deepEqual(providersOf(allModels()), ['atlas', 'fal', 'freepik', 'kie']);
  // The caller's order wins over the table's, and an unknown id adds nothing instead of failing.
  assert.deepEqual(providersOf(allModels(['kie', 'nobody', 'atlas'])), ['kie', 'atlas']);
  // An empty list means no providers; only a missing argument falls back to all of them.
  assert.deepEqual(allModels([]), []);
  assert.deepEqual(providersOf(allVideoModels(['fal', 'kie'])), ['kie']);
  // The first test still resolves this model by its key: retiring hides it from lists without
  // breaking projects that name it.
  assert.ok(!allModels().some(({ localKey }) => localKey === 'gpt-image-2-text-to-image'));
});

test('every listed model can be run as it is listed', () => {
  for (const model of allModels()) {
    assert.equal(modelDefForKey(model.key)?.id, model.id, model.key);
    // A default outside the list would be sent unchecked, since it is what an unknown size falls
    // back to.
    assert.ok(model.sizes.some(({ v }) => v === model.defaultSize), `${model.key}: default size`);
    assert.ok(!model.requiresReference || model.maxRefs > 0, `${model.key}: references`);
    // Siblings are looked for by family, also at other providers.
    const known = familyForId(model.id);
    // The id alone may not reveal a family, which gives "other"; a definite answer has to agree
    // with the catalogue.
    assert.ok(known === 'other' || known === model.family, `${model.key}: family`);
  }
  for (const model of allVideoModels()) {
    const definition = videoModelDefForKey(model.key);
    assert.equal(definition?.id, model.id, model.key);
    // A list entry must ask for a start frame exactly when the definition has a field to send it
    // in; references follow the same rule below.
    assert.equal(definition?.imageParam !== undefined, model.needsFirstFrame, `${model.key}: start frame`);
    assert.equal(definition?.refsParam !== undefined, model.needsRefs, `${model.key}: references`);
    for (const [choices, choice] of [
      [model.durations, model.defaultDuration],
      [model.resolutions, model.defaultResolution],
      [model.ratios, model.defaultRatio],
    ] as const) {
      // A model without a list of choices must have null as its default, not an invented value.
      assert.ok(choices ? choices.some((value) => value === choice) : choice === null, `${model.key}: ${choice}`);
    }
  }
});

test('the cheapest of a family is one that can do the work', () => {
  const cases: [family: string, requiresReference: boolean, ids: string[] | undefined, key: string | undefined][] = [
    ['gpt-image', true, undefined, 'gpt-image-2-edit'],
    ['gpt-image', false, undefined, 'kie:gpt-image-2-6-economy-text-to-image'],
    // Three Seedreams cost the same: the first listed wins.
    ['seedream', false, undefined, 'seedream-v5-lite'],
    ['seedream', true, ['kie'], 'kie:seedream-5-5-image-to-image'],
    // These accept references, but none is made for them.
    ['nano-banana', true, ['kie'], undefined],
    ['mystery', false, undefined, undefined],
  ];
  for (const [family, requiresReference, ids, key] of cases) {
    // The reference flag is compared for equality, so asking with false leaves the edit models out
    // as well.
    assert.equal(cheapestForFamily(family, { requiresReference }, ids)?.key, key, `${family} ${requiresReference}`);
  }
});

// Sizes are compared in the model's own spelling: "2848*1600" is no size of the GPT edit model,
// which answers "2560x1440". An unknown id still gets a usable size.
test('a size the model does not take becomes its default', () => {
  const cases: [id: string, requested: string | undefined, value: string][] = [
    ['bytedance/seedream-v5.0-lite', '4096*2304', '4096*2304'],
    ['bytedance/seedream-v5.0-lite', '1920*1080', '2848*1600'],
    ['openai/gpt-image-2/edit', '2848*1600', '2560x1440'],
    ['alibaba/qwen-image/edit-plus-20251215', undefined, '1344*768'],
    ['google/nano-banana-pro/edit-ultra', '9:16', '9:16'],
    ['something/new', '', '2848*1600'],
  ];
  for (const [id, requested, value] of cases) assert.equal(resolveSizeForId(id, requested).value, value, id);
});

// An id outside the image table gets its file name from the id itself. Detection trims the pasted
// text first and answers undefined when no prefix fits.
test('keys are kept in a file for each provider and recognised where they can be', () => {
  assert.equal(keyStorageFile('atlas'), 'atlas-key.bin');
  assert.equal(keyStorageFile('elevenlabs'), 'elevenlabs-key.bin');
  assert.equal(detectProviderFromKey('  atlas-123 '), 'atlas');
  assert.equal(detectProviderFromKey('FPSX123'), 'freepik');
  assert.equal(detectProviderFromKey('3f2a:123'), undefined);
  assert.equal(detectProviderFromKey(' '), undefined);
});
