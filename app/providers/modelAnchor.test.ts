/*
 * Tests how a film is tied to an image model and when the assistant may leave it. Real models of
 * one provider are turned into capability entries once and shared by the tests, which only read
 * them; a test that needs a gap in the catalogue filters a copy. The expected keys therefore
 * depend on the prices, order and families of the real catalogue, and may change when that does.
 * The tests go from telling a family, through making and reading an anchor, to the decision that
 * uses one.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ModelAnchor, Project } from '../project/records.ts';
import { allModels } from './index.ts';
import {
  anchorFor,
  capabilityEntry,
  familyOf,
  makeAnchor,
  overrideDecision,
  seedAnchor,
  type FilmAnchor,
  type ModelCapabilityEntry,
} from './modelAnchor.ts';

const models = allModels(['atlas']);
const catalog = models.map(capabilityEntry);
const without = (...keys: string[]): ModelCapabilityEntry[] => catalog.filter(({ key }) => !keys.includes(key));

/**
 * Both keys exist in the shared catalogue, so the decision tests can ask for either of them as
 * well as for a model outside the family.
 */
const filmAnchor: ModelAnchor = {
  key: 'gpt-image-2',
  refKey: 'gpt-image-2-edit',
  family: 'gpt-image',
  at: '2026-01-01T00:00:00.000Z',
  by: 'user',
};

// Endings are cut one after another: 'nano-banana-pro-edit-ultra' loses '-edit-ultra', then
// '-pro'. The 4 of 'imagen4-ultra' stays, as only a number after a hyphen is cut. '-pro' would be
// cut to nothing, so the whole key is kept instead.
test('a family is told from the key where the model names none', () => {
  const cases = {
    'gpt-image-2-edit': 'gpt-image',
    'nano-banana-pro-edit-ultra': 'nano-banana',
    'seedream-v5-lite': 'seedream',
    'seedream-v5-edit-sequential': 'seedream',
    ' KIE:nano-banana-2-1': 'kie:nano-banana',
    'flux-dev': 'flux-dev',
    'imagen4-ultra': 'imagen4',
    '-pro': '-pro',
    '': '',
  };
  for (const [key, family] of Object.entries(cases)) assert.equal(familyOf(key), family, key);
  assert.equal(familyOf({ key: 'uni-1', family: ' Uni ' }), 'uni');
});

// An edit-only model hands the plain key to a sibling that works from text and keeps itself as
// refKey; without such a sibling it fills both. A model with no sibling that takes references gets
// an empty refKey, and an unknown or empty key makes no anchor.
test('an anchor holds a model for plain pictures and one for references', () => {
  const cases: [key: string, from: ModelCapabilityEntry[], anchor: string | undefined, refKey?: string][] = [
    ['GPT-image-2-edit ', catalog, 'gpt-image-2', 'gpt-image-2-edit'],
    ['gpt-image-2-edit', without('gpt-image-2'), 'gpt-image-2-edit', 'gpt-image-2-edit'],
    // Two Seedream edit models cost the same.
    ['seedream-v4-5', catalog, 'seedream-v4-5', 'seedream-v5-edit'],
    ['grok-imagine', catalog, 'grok-imagine', ''],
    ['gone', catalog, undefined],
    ['', catalog, undefined],
  ];
  for (const [key, from, anchor, refKey] of cases) {
    // 'admin' is not one of the known origins, so makeAnchor records 'seed' instead.
    const made = makeAnchor(from, key, 'admin');
    // For a missing model the last expected value is undefined too, because anchor && 'seed' stops
    // at the undefined anchor.
    assert.deepEqual([made?.key, made?.refKey, made?.by], [anchor, refKey, anchor && 'seed'], key);
  }
  // Cheaper ones of these families are sold elsewhere.
  const everything = allModels().map(capabilityEntry);
  const chosen = ['kie:gpt-image-2-6-flare-text-to-image', 'nano-banana-pro', 'kie:seedream-5-5-text-to-image'].map((key) => makeAnchor(everything, key, 'user')?.refKey);
  assert.deepEqual(chosen, ['kie:gpt-image-2-6-flare-image-to-image', 'nano-banana-pro-edit-ultra', 'kie:seedream-5-5-image-to-image']);
  // This model takes references itself, so both keys are the same. The family comes from the
  // entry; the key alone would have given 'kie:nano-banana'.
  const kie = makeAnchor(allModels(['kie']).map(capabilityEntry), 'kie:nano-banana-2-1', 'agent');
  assert.deepEqual(kie, { key: 'kie:nano-banana-2-1', refKey: 'kie:nano-banana-2-1', family: 'nano-banana', at: '', by: 'agent' });
});

test('a new film starts with the default model, or else with the first that works from text', () => {
  assert.equal(seedAnchor('imagen4', catalog)?.key, 'imagen4');
  // The catalogue lacks this key, so the first model in list order that works from text is taken,
  // not the cheapest.
  assert.equal(seedAnchor('kie:nano-banana-2-1', catalog)?.key, 'seedream-v5-lite');
  assert.equal(seedAnchor('imagen4', []), undefined);
});

test('an anchor is read from a project in any state', () => {
  const empty = { key: '', refKey: '', family: '', at: '', by: '' };
  // A missing anchor, a bare string and a record with unusable fields must all read as the same
  // empty anchor.
  for (const image of [undefined, { modelAnchor: 'imagen4' }, { modelAnchor: { key: null, by: 'admin' } }]) {
    assert.deepEqual(anchorFor({ ai: { image } } as Partial<Project>), empty);
  }
  assert.deepEqual(anchorFor(null), empty);
  const long = { ai: { image: { modelAnchor: { ...filmAnchor, key: 'k'.repeat(100) } } } };
  // Stored text is cut to a fixed length on reading, 80 characters for a key, so 100 become 80.
  assert.deepEqual(anchorFor(long), { ...filmAnchor, key: 'k'.repeat(80) });
});

test('the assistant leaves the film’s family only when the user asked for it', () => {
  // Passing undefined as the anchor would bring back filmAnchor through the default, so a film
  // without one is given as anchorFor(null).
  const decide = (requested: string, modelReason = '', anchor: FilmAnchor | undefined = filmAnchor) =>
    overrideDecision({ catalog, anchor, requested, modelReason });
  const anchored = { overridden: false, anchored: true, note: '' };

  assert.deepEqual(decide(' '), { key: 'gpt-image-2', ...anchored });
  assert.deepEqual(decide('gpt-image-2-edit'), { key: 'gpt-image-2-edit', ...anchored });
  assert.deepEqual(decide('dall-e'), {
    ...anchored,
    key: 'gpt-image-2',
    note: 'There is no model "dall-e". The film\'s own was used: gpt-image-2.',
  });
  // The reason is cut to 160 characters in the note, so the 300 given here don't all come back.
  assert.deepEqual(decide('imagen4', 'x'.repeat(300)), {
    key: 'imagen4',
    overridden: true,
    anchored: false,
    note: `Not the film's own model (gpt-image-2), as asked for: ${'x'.repeat(160)}`,
  });
  // Without a reason the film's key is returned and the wanted one goes into blocked. The strict
  // deepEqual also makes sure that the other outcomes have no blocked property at all.
  assert.deepEqual(decide('imagen4'), {
    ...anchored,
    key: 'gpt-image-2',
    blocked: 'imagen4',
    note:
      'The film is anchored to gpt-image-2. "imagen4" was NOT used, since the user has not asked for it. ' +
      'If they want it, give their reason in modelReason.',
  });
  // With nothing to be anchored to, any known model is taken as it is, and neither flag is set.
  assert.deepEqual(decide('imagen4', '', anchorFor(null)), { key: 'imagen4', overridden: false, anchored: false, note: '' });
});
