/*
 * Tests which model makes a still when the wanted one can't be paid for or can't do the job. The
 * choice between models runs against the real catalogues, narrowed by provider to stand for the
 * keys a user has, so expected results follow real prices and families. The search for a reference
 * form of a model uses a small invented catalogue instead, where provider, mode and cost are set
 * by hand.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { allModels } from './index.ts';
import { modelForStill, refModels, refTwinOf, sheetModels, type StillWish } from './modelChoice.ts';
import type { ImageModelEntry } from './types.ts';

/**
 * Any real model will do: it only fills the fields that the invented ones don't set.
 */
const [sample] = allModels(['atlas']);
/**
 * The family is the key's text before the first hyphen, so 'paint-other-edit' belongs to 'paint'.
 * The changes are spread last and override everything, key and family included.
 */
const model = (key: string, changes: Partial<ImageModelEntry> = {}): ImageModelEntry => ({
  ...sample!, key, label: key, provider: 'one', family: key.split('-')[0]!, cost: 1, mode: 'text2img', requiresReference: false, maxRefs: 0, ...changes,
});

/**
 * Order matters, since refTwinOf takes the first match when no key is the same model. The mask
 * model and the edit model of provider 'two' stand before 'paint-edit', so both have to be
 * filtered out.
 */
const CATALOGUE = [
  model('paint-mask', { mode: 'inpaint', maxRefs: 4 }),
  model('flux-fast', { cost: 3 }),
  model('paint-fast', { cost: 2 }),
  model('paint-other-edit', { mode: 'edit', provider: 'two' }),
  model('paint-edit', { mode: 'edit' }),
  model('flux-cheap', { cost: 1 }),
];

// A wanted model that can do the job is returned before refKey or textKey is looked at. Otherwise
// the film's own comes next: textKey must be of the chosen family, so 'seedream-v4-5' can't
// replace a GPT Image model, while refKey may be of another. Then come siblings, other families if
// allowed, and at last the chosen model itself, even though it can't do it.
test('a still is made by the chosen model, or by its like where that can’t do it', () => {
  const all = allModels();
  const kie = allModels(['kie']);
  type Given = Partial<StillWish> & { wanted: string[] };
  const cases: [given: Given, key: string][] = [
    [{ wanted: ['seedream-v5-lite'] }, 'seedream-v5-lite'],
    [{ wanted: ['seedream-v5-edit'] }, 'seedream-v5-lite'],
    [{ wanted: ['kie:seedream-5-5-image-to-image'] }, 'kie:seedream-5-5-text-to-image'],
    // The film's own, though another of the family is cheaper.
    [{ wanted: ['seedream-v5-edit'], textKey: 'seedream-v4-5' }, 'seedream-v4-5'],
    [{ wanted: ['gpt-image-2-edit'], textKey: 'seedream-v4-5' }, 'gpt-image-2'],
    // None of its family works from words.
    [{ wanted: ['qwen-image-edit-plus'] }, 'qwen-image-edit-plus'],
    [{ wanted: ['qwen-image-edit-plus'], mayLeaveFamily: true }, 'seedream-v5-lite'],

    [{ wanted: ['kie:nano-banana-2-1'], withPictures: true, refKey: 'gpt-image-2-edit' }, 'kie:nano-banana-2-1'],
    [{ wanted: ['nano-banana-pro'], withPictures: true, refKey: 'kie:nano-banana-2-1' }, 'kie:nano-banana-2-1'],
    [{ wanted: ['nano-banana-pro'], withPictures: true, refKey: 'imagen4' }, 'nano-banana-pro-edit-ultra'],
    [{ wanted: ['kie:seedream-5-5-text-to-image'], withPictures: true }, 'kie:seedream-5-5-image-to-image'],
    [{ wanted: ['imagen4'], withPictures: true }, 'imagen4'],
    [{ wanted: ['imagen4'], withPictures: true, mayLeaveFamily: true }, 'seedream-v5-edit'],
    // The same model, though others of its family are cheaper.
    [{ wanted: ['kie:gpt-image-2-6-flare-text-to-image'], withPictures: true }, 'kie:gpt-image-2-6-flare-image-to-image'],
    [{ wanted: ['kie:gpt-image-2-6-flare-image-to-image'] }, 'kie:gpt-image-2-6-flare-text-to-image'],

    // Whoever sells them has no key of the user's.
    [{ models: kie, wanted: ['nano-banana-pro', 'kie:z-image'] }, 'kie:nano-banana-pro'],
    [{ models: kie, wanted: ['seedream-v5-lite', 'kie:nano-banana-2-1'] }, 'kie:nano-banana-2-1'],
    [{ models: kie, wanted: ['seedream-v5-lite', ''] }, 'kie:z-image'],
  ];
  for (const [given, key] of cases) {
    // A case may bring its own models, which replace the full list. The failure message shows only
    // how many there were, to stay readable.
    assert.equal(modelForStill({ models: all, withPictures: false, ...given })?.key, key, JSON.stringify({ ...given, models: given.models?.length }));
  }
  // Only an empty list gives undefined; otherwise there is a cheapest model to fall back on.
  assert.equal(modelForStill({ models: [], wanted: ['imagen4'], withPictures: false }), undefined);
});

// The front view has no picture to go by and the others do, so one wanted key can end in two
// models. 'qwen-image-edit-plus' can't make the front and is replaced there, yet makes the others
// itself; 'imagen4' is the reverse.
test('the further views of a sheet are made by a model that sees the first, of whatever family', () => {
  const cases: [key: string, providers: string[], front: string, others: string][] = [
    ['seedream-v5-lite', ['atlas'], 'seedream-v5-lite', 'seedream-v5-edit'],
    ['imagen4', ['atlas'], 'imagen4', 'seedream-v5-edit'],
    ['qwen-image-edit-plus', ['atlas'], 'seedream-v5-lite', 'qwen-image-edit-plus'],
    ['kie:nano-banana-2-1', ['atlas', 'kie'], 'kie:nano-banana-2-1', 'kie:nano-banana-2-1'],
    // Nobody could: the order is refused.
    ['freepik:mystic', ['freepik'], 'freepik:mystic', 'freepik:mystic'],
  ];
  for (const [key, providers, ...expected] of cases) {
    const { front, others } = sheetModels({ models: allModels(providers), wanted: [key] });
    assert.deepEqual([front?.key, others?.key], expected, key);
  }
});

test('another form of a model is never one that is paid elsewhere or needs a mask', () => {
  assert.equal(refTwinOf(CATALOGUE, 'paint-fast')?.key, 'paint-edit');
  // Undefined here means that the model already takes references and needs no other form.
  assert.equal(refTwinOf(CATALOGUE, 'paint-edit'), undefined);
  // The only other flux model takes no references, and no other family is tried.
  assert.equal(refTwinOf(CATALOGUE, 'flux-fast'), undefined);
  assert.deepEqual(refModels(CATALOGUE).map(({ key }) => key), ['paint-other-edit', 'paint-edit']);
});
