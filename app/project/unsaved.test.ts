import assert from 'node:assert/strict';
import { test } from 'node:test';
import { film, written } from '../../test/support/filmNotation.ts';
import { snapshot } from './snapshot.ts';
import { packUnsaved, unpackUnsaved } from './unsaved.ts';

test('unsaved work comes back on top of whatever the disk holds by then', () => {
  const cases: [what: string, states: string[], disk: string, found: string][] = [
    ['words', ['A 1 2', 'A 1 2:text'], 'A 1 2', 'A 1 2:text'],
    ['words, and a still made since', ['A 1 2', 'A 1 2:text'], 'A 1::still 2::still', 'A 1::still 2:text:still'],
    ['added, deleted and moved', ['A 1 2 | B 3', 'A 4:new 2 3 | B'], 'A 1 2 | B 3::still', 'A 4:new 2 3::still | B'],
    ['a save that had arrived', ['A 1', 'A 1:te', 'A 1:text'], 'A 1:te', 'A 1:text'],
    ['a save that had not', ['A 1', 'A 1:te', 'A 1:text'], 'A 1', 'A 1:text'],
    ['a newer text', ['A 1', 'A 1:text'], 'A 1:newer', 'A 1:newer'],
    ['nothing', ['A 1', 'A 1'], 'A 1:newer', 'A 1:newer'],
  ];
  for (const [what, texts, disk, found] of cases) {
    const states = texts.map(film).reduce<ReturnType<typeof film>[]>((all, state) => [...all, snapshot(state, all.at(-1))], []);
    assert.equal(written(unpackUnsaved(packUnsaved(states), film(disk))), found, what);
  }
});

test('only what changed is kept aside', () => {
  const before = snapshot(film('A 1:untouched 2'));
  assert.doesNotMatch(packUnsaved([before, snapshot(film('A 1:untouched 2:text'), before)]), /untouched/);
  assert.equal(packUnsaved([before, before]), '');
});
