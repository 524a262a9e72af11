import assert from 'node:assert/strict';
import { test } from 'node:test';
import { film } from '../../../../../test/support/filmNotation.ts';
import type { Dict } from '../../../../core/values.ts';
import { insertsToPlace, placeInserts } from './insertPlaces.ts';

test('inserts go where the model says, the others are spread, and placed ones stay', () => {
  const cases: [film: string, map: Dict, places: string][] = [
    ['A 1 2 3 4 | B x', {}, 'x>2'],
    ['A 1 2 3 4 5 | B x | C y', {}, 'x>2 y>3'],
    ['A 1 | B x y z', {}, 'x>1 y>1 z>1'],
    ['A 1 2 3 | B x>1 y z', { '0-0': 'C3', '0-1': 'C9' }, 'x>1 y>3 z>2'],
    ['A 1 2 || A 3 4 | B x', { '1-0': 'c4' }, 'x>4'],
    ['A 1 2 || A 3 4 | B x', { '1-0': 'c1' }, 'x>3'],
    ['A | B x', {}, 'x'],
  ];
  for (const [text, map, places] of cases) {
    const { acts } = film(text);
    const shots = acts.flatMap(({ layers }) => layers.flatMap((layer) => layer.shots));
    for (const shot of shots) shot.code = `c${shot.id}`;
    placeInserts(acts, insertsToPlace(acts), map);
    const told = shots.flatMap(({ id, insertAfter }) => (/\d/.test(id) ? [] : id + (insertAfter ? `>${insertAfter}` : '')));
    assert.equal(told.join(' '), places, text);
  }
});

test('an insert placed or deleted while the model thinks is left alone', () => {
  const { acts } = film('A 1 2 | B x y z');
  const asked = insertsToPlace(acts);
  assert.deepEqual(asked.wishes[0]!.inserts.map(({ key }) => key), ['0-0', '0-1', '0-2']);
  const [x, , z] = acts[0]!.layers[1]!.shots;
  x!.insertAfter = '2';
  acts[0]!.layers[1]!.shots = [x!, z!];
  assert.equal(placeInserts(acts, asked, {}), 1);
  assert.deepEqual([x!.insertAfter, z!.insertAfter], ['2', '1']);
});

test('a model can name one of several shots that share a code', () => {
  const { acts } = film('A 1 2 3 | B x');
  for (const shot of acts[0]!.layers[0]!.shots) shot.code = 'NEW SHOT';
  const asked = insertsToPlace(acts);
  assert.equal(placeInserts(acts, asked, { '0-0': asked.wishes[0]!.mainShots[1]!.code }), 1);
  assert.equal(acts[0]!.layers[1]!.shots[0]!.insertAfter, '2');
});
