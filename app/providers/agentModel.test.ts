import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ModelAnchor, Project } from '../project/records.ts';
import { modelForAgent, type AgentWish } from './agentModel.ts';
import { allModels } from './index.ts';

const film = (key = '', refKey = ''): Partial<Project> =>
  key ? { ai: { image: { modelAnchor: { key, refKey, by: 'user' } as ModelAnchor } } } : {};

test('an agent uses the film’s model, another only for a reason, and one that can be paid for in any case', () => {
  const gpt = film('gpt-image-2', 'gpt-image-2-edit');
  const reason = { modelReason: 'The user wants it' };
  const cases: [film: Partial<Project>, providers: string[], wish: Partial<AgentWish>, chosen: string, note?: RegExp][] = [
    [gpt, ['atlas'], {}, 'gpt-image-2 gpt-image-2-edit anchor'],
    [gpt, ['atlas'], { named: 'gpt image 2 edit' }, 'gpt-image-2-edit gpt-image-2-edit anchor named'],
    [gpt, ['atlas'], { named: 'Seedream' }, 'gpt-image-2 gpt-image-2-edit anchor', /NOT used/],
    [gpt, ['atlas'], { named: 'Seedream', ...reason }, 'seedream-v5-lite  agent named', /as asked for/],
    [gpt, ['atlas'], { named: 'nobody' }, 'gpt-image-2 gpt-image-2-edit anchor', /There is no model "nobody"/],
    [film(), ['atlas'], { named: 'Imagen 4 Ultra' }, 'imagen4-ultra  named named'],
    [film(), ['atlas'], {}, 'flux-dev  default'],

    // The film was begun with another key.
    [film('nano-banana-pro'), ['kie'], {}, 'kie:nano-banana-pro  anchor'],
    [gpt, ['kie'], { usual: 'kie:nano-banana-2-1' }, 'kie:nano-banana-2-1  unpaid', /no key for the image model "gpt-image-2"/],
    [gpt, ['kie'], { named: 'Z-Image' }, 'kie:z-image  agent named', /no key/],
    [gpt, ['fal'], { usual: '' }, 'fal:flux-schnell  unpaid', /no key/],
    [film('gone'), ['atlas'], {}, 'flux-dev  gone', /"gone" no longer exists/],
    [film(), ['atlas'], { named: 'GPT Image 2.6 Flare' }, 'flux-dev  default', /no key for the image model "GPT Image 2\.6 Flare"/],
    [gpt, ['atlas'], { named: 'Luma Uni-1 Max' }, 'gpt-image-2 gpt-image-2-edit anchor', /no key for the image model "Luma Uni-1 Max"/],
  ];
  for (const [project, providers, wish, chosen, note = /^$/] of cases) {
    const found = modelForAgent(allModels(providers), project, { usual: 'flux-dev', ...wish })!;
    const words = [found.model.key, found.refKey, found.source, ...(found.isNamed ? ['named'] : [])].join(' ');
    assert.equal(words, chosen, JSON.stringify([wish, providers]));
    assert.match(found.note, note);
  }
  assert.equal(modelForAgent(allModels(['atlas']), film(), { named: 'nobody', usual: '' }), undefined);
  assert.equal(modelForAgent([], gpt, { usual: '' }), undefined);
});
