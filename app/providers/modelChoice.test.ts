import assert from 'node:assert/strict';
import { test } from 'node:test';
import { allModels } from './index.ts';
import { refModels, refTwinOf, suggestedModel } from './modelChoice.ts';
import type { ImageModelEntry } from './types.ts';

const [sample] = allModels(['atlas']);
const model = (key: string, changes: Partial<ImageModelEntry> = {}): ImageModelEntry => ({
  ...sample!, key, label: key, provider: 'one', family: key.split('-')[0]!, cost: 1, mode: 'text2img', requiresReference: false, maxRefs: 0, ...changes,
});

const CATALOGUE = [
  model('paint-mask', { mode: 'inpaint', maxRefs: 4 }),
  model('flux-fast', { cost: 3 }),
  model('paint-fast', { cost: 2 }),
  model('paint-other-edit', { mode: 'edit', provider: 'two' }),
  model('paint-edit', { mode: 'edit' }),
  model('flux-cheap', { cost: 1 }),
];

test('a shot with references is offered a model that looks at them', () => {
  const anchor = { key: 'paint-fast', refKey: 'paint-edit', family: 'paint', at: '', by: 'user' } as const;
  const cases: [anchor: Partial<typeof anchor> | undefined, usual: string, needsRefs: boolean, suggested: string][] = [
    [anchor, 'flux-fast', true, 'paint-edit'],
    [anchor, 'flux-fast', false, 'paint-fast'],
    [{ ...anchor, refKey: 'gone' as never }, 'flux-fast', true, 'paint-edit'],
    [{ ...anchor, key: 'gone' as never }, 'flux-fast', false, 'flux-fast'],
    [undefined, 'paint-fast', true, 'paint-edit'],
    // Without a sibling that takes them, the first model that does.
    [undefined, 'flux-fast', true, 'paint-other-edit'],
    [undefined, '', false, 'seedream-v5-lite'],
    // One that is not in the list.
    [undefined, 'gone', true, 'paint-other-edit'],
  ];
  for (const [modelAnchor, usual, needsRefs, suggested] of cases) {
    const given = { modelAnchor: modelAnchor as typeof anchor | undefined };
    assert.equal(suggestedModel(CATALOGUE, given, usual, needsRefs), suggested, JSON.stringify([modelAnchor, usual, needsRefs]));
  }
});

test('another form of a model is never one that is paid elsewhere or needs a mask', () => {
  assert.equal(refTwinOf(CATALOGUE, 'paint-fast')?.key, 'paint-edit');
  assert.equal(refTwinOf(CATALOGUE, 'paint-edit'), undefined);
  assert.equal(refTwinOf(CATALOGUE, 'flux-fast'), undefined);
  assert.deepEqual(refModels(CATALOGUE).map(({ key }) => key), ['paint-other-edit', 'paint-edit']);
});
