/*
 * Checks which shots a scope plays, in which order, and which layers the menu offers.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { film } from '../../../../../test/support/filmNotation.ts';
import { layerChoices, shotsInScope } from './scope.ts';

/**
 * `||` parts acts and `|` parts layers; `4>2` lets shot 4 play right after shot 2, as the first
 * case shows.
 */
const { acts } = film('A 1 2 3 | B 4>2 5 || A 6 | C 7 || A 8');
// Small letters, so that the cases with `B` also prove that case doesn't matter.
for (const { layers } of acts) for (const layer of layers) layer.lt = layer.id.toLowerCase();
acts[2]!.collapsed = true;

test('the animatic plays what was chosen, in film order and without folded acts', () => {
  const [one, two, folded] = acts.map(({ id }) => id);
  const cases: [act: string, layer: string, shots: string][] = [
    ['all', 'all', '1 2 4 3 5 6 7'],
    ['all', 'first', '1 2 3 6'],
    [one!, 'B', '4 5'],
    [two!, 'all', '6 7'],
    [folded!, 'all', ''],
    // Chosen in another film.
    ['elsewhere', 'D', '1 2 3 6'],
  ];
  for (const [act, layer, shots] of cases) {
    assert.equal(shotsInScope(acts, { act, layer }).map(({ id }) => id).join(' '), shots, `${act} ${layer}`);
  }
  assert.deepEqual(layerChoices(acts).map(([, label]) => label), ['Main Cut', 'Layer A', 'Layer B', 'Layer C', 'All Layers']);
});
