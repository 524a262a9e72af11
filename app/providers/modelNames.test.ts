/*
 * Tests how a name typed by a person or written by the assistant is turned into a model key. Image
 * names go through resolveModelKey and clip wishes through pickVideoModel; both answer with an
 * empty string when nothing fits. The cases run on the real catalogues, so the expected keys
 * follow the models on offer.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { allModels, allVideoModels } from './index.ts';
import { pickVideoModel, resolveModelKey } from './modelNames.ts';

test('a loosely written name finds its model', () => {
  const models = allModels();
  const cases = {
    Nanobanana: 'nano-banana-pro',
    'Imagen 4': 'imagen4',
    'Seedream 5': 'seedream-v5-lite',
    'Seedream 5.5': 'kie:seedream-5-5-text-to-image',
    'Nano Banana 2': 'kie:nano-banana-2',
    'GPT Image 2.7': '',
    ' kie:Z_image': 'kie:z-image',
    recraft: 'fal:recraft-v3',
    'flux-dev, please': 'flux-dev',
    'GPT Image 2.6 Flare': 'kie:gpt-image-2-6-flare-text-to-image',
    'nano banana pro ultra, please': 'nano-banana-pro-ultra',
    xy: '',
    ' - ': '',
  };
  // An empty key is the expected result for names that must not be matched: 'GPT Image 2.7' may
  // not slide to a neighbouring version.
  for (const [want, key] of Object.entries(cases)) assert.equal(resolveModelKey(want, models), key, want);
  // A key written exactly wins over an earlier label that reads the same.
  const alike = [{ key: 'first', label: 'Model 1' }, { key: 'model-1' }];
  assert.equal(resolveModelKey('model-1', alike), 'model-1');
  // What a key can't be found for is no reason to buy something that is called alike.
  const atlas = allModels(['atlas']);
  // The third argument lists the models of every provider, the second only those that can be used.
  // 'GPT Image 2.6 Flare' is known from the full list but not sold here, so the answer is empty
  // rather than the similar 'gpt-image-2'.
  assert.deepEqual(['GPT Image 2.6 Flare', 'GPT Image 2, please'].map((want) => resolveModelKey(want, atlas, models)), ['', 'gpt-image-2']);
  const kie = allModels(['kie']);
  assert.deepEqual(['GPT Image 2', 'Seedream 5', 'nano banana pro, please'].map((want) => resolveModelKey(want, kie, models)), ['', 'kie:seedream-5-5-text-to-image', 'kie:nano-banana-pro']);
  // Two letters are in too many names to mean the one they contain.
  assert.equal(resolveModelKey('xy', [{ key: 'x' }]), '');
});

// A provider named in the wish beats the preferred one: 'atlas seedance' stays at atlas despite
// 'kie'. The preference is no filter either, as 'hailuo' is still found elsewhere. Wishes such as
// cheapest also work within a named family, in German too.
test('a clip’s model is chosen by name, by wish and by provider', () => {
  const models = allVideoModels();
  const cases: [want: string, preferProvider: string | undefined, key: string][] = [
    ['cheapest', undefined, 'kie:seedance-2-mini-i2v'],
    ['fastest', undefined, 'seedance-2-fast-i2v'],
    ['höchste Qualität', undefined, 'hailuo-2.3-pro-i2v'],
    ['Veo 3.1 Fast', undefined, 'veo-3.1-i2v'],
    ['Seedance 2.0 Fast', undefined, 'seedance-2-fast-i2v'],
    ['das günstigste Veo', undefined, 'veo-3.1-i2v'],
    ['günstigstes Veo', undefined, 'veo-3.1-i2v'],
    ['the cheapest Veo', undefined, 'veo-3.1-i2v'],
    ['seedance über kie', undefined, 'kie:seedance-2-i2v'],
    ['seedance-2-i2v', 'kie', 'kie:seedance-2-i2v'],
    ['kling at kie', 'atlas', 'kie:kling-4-i2v'],
    ['the best of atlas', undefined, 'hailuo-2.3-pro-i2v'],
    ['atlas seedance', 'kie', 'seedance-2-i2v'],
    ['kie:seedance-2-i2v', 'atlas', 'kie:seedance-2-i2v'],
    ['hailuo', 'kie', 'hailuo-2.3-pro-i2v'],
    ['something else', 'kie', ''],
    ['', undefined, ''],
  ];
  for (const [want, preferProvider, key] of cases) assert.equal(pickVideoModel(models, want, preferProvider), key, want);
  // Even 'best' finds nothing among models that work from text alone.
  assert.equal(pickVideoModel(models.filter(({ mode }) => mode === 't2v'), 'best'), '');
});
