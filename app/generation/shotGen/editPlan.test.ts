import assert from 'node:assert/strict';
import { test } from 'node:test';
import { boardShots } from '../../project/boardOrder.ts';
import { normalizeProject } from '../../project/normalForm/index.ts';
import type { Project, Shot } from '../../project/records.ts';
import { allModels } from '../../providers/index.ts';
import { planShotEdit } from './editPlan.ts';

const filmWith = (key: string, refKey = ''): Project =>
  ({ characters: [], ai: { image: { modelAnchor: { key, refKey, by: 'user' } } } }) as unknown as Project;

test('an edit is made by the model that was named or the film’s own, as long as that sees the picture, and says which', () => {
  const seedream = filmWith('seedream-v5-lite', 'seedream-v5-edit');
  const cases: [film: Project, providers: string[], named: string, told: string][] = [
    [seedream, ['atlas'], '', 'seedream-v5-edit anchor'],
    [seedream, ['atlas'], 'Nano Banana Pro', 'nano-banana-pro-edit-ultra named'],
    [seedream, ['kie'], 'Nano Banana Pro', 'kie:nano-banana-pro named'],
    [filmWith('imagen4'), ['atlas'], '', 'seedream-v5-edit anchor-cannot-edit'],
    [filmWith(''), ['atlas'], '', 'gpt-image-2-edit default'],
    [filmWith('gone'), ['fal'], '', 'fal:uni-1 gone'],
    [seedream, ['fal'], '', 'fal:uni-1 unpaid'],
    [seedream, ['atlas'], 'Imagen 4', 'model "imagen4" cannot edit an existing picture'],
    [filmWith(''), ['atlas'], 'nobody', 'No image model matches "nobody". Call list_models, then pass an exact key.'],
    [seedream, ['freepik'], '', 'no edit-capable image model is available'],
  ];
  for (const [film, providers, named, told] of cases) {
    const plan = planShotEdit(film, allModels(providers), {
      shot: { src: 'a.jpg', characters: [] as string[] } as Shot, instruction: 'Make the sky red', baseVersion: '', named,
      modelReason: 'The user wants it', usual: 'gpt-image-2', withCharacterRefs: false,
    });
    const words = plan.ok ? `${plan.model.key} ${plan.modelSource}` : plan.error;
    assert.equal(words.slice(0, told.length), told, `${providers.join()} ${named}`);
  }
});

test('the photos of a cast share the places beside the picture that is changed', () => {
  const photos = (name: string): string[] => Array.from({ length: 9 }, (_, index) => `${name}${index}.jpg`);
  const film = normalizeProject({
    acts: [{ layers: [{ shots: [{ src: 'a.jpg', desc: 'Mara and Tom wait', characters: ['m', 't'] }] }] }],
    characters: [{ id: 'm', name: 'Mara', references: ['mara_SHEET.jpg', ...photos('mara')] }, { id: 't', name: 'Tom', references: photos('tom') }],
  });
  const plan = planShotEdit(film, allModels(['atlas']).map((model) => ({ ...model, maxRefs: 4 })), {
    shot: boardShots(film)[0]!, instruction: 'Give them hats', baseVersion: '', named: '', modelReason: '', usual: 'gpt-image-2', withCharacterRefs: true,
  });
  assert.deepEqual(plan.ok && plan.references, ['mara0.jpg', 'tom0.jpg', 'mara1.jpg']);
});
