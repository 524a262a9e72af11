import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOfActs } from '../../test/support/edits.ts';
import { boardShots } from './boardOrder.ts';
import { shotFinder, shotNames } from './shotNames.ts';

test('a shot is called by its code only where no other would answer to it', () => {
  const film = filmOfActs([
    [{ id: 'a', code: 'S01' }, { id: 'b', code: 'S02' }, { id: 'c', code: '' }],
    [{ id: 'copy', code: ' s01' }, { id: 'd' }],
  ]);
  assert.deepEqual(boardShots(film).map(shotNames(film)), [
    { code: 'a', shownCode: 'S01' }, { code: 'S02' }, { code: 'c' }, { code: 'copy', shownCode: 's01' }, { code: 'd' },
  ]);
});

test('what a shot is called finds it and no other, also where ids look like the codes of others', () => {
  const film = filmOfActs([[{ id: 's01', code: 'S01' }, { id: 's02', code: 'S02' }, { id: 'copy', code: 'S02' }, { id: 'S01', code: 'S04' }, { id: 'S05', code: 's05' }, { id: 'e', code: '' }]]);
  const find = shotFinder(film);
  const [shots, nameOf] = [boardShots(film), shotNames(film)];
  for (const shot of shots) assert.deepEqual(find(nameOf(shot).code), [shot]);
  const ids = (name: unknown): string[] => find(name).map(({ id }) => id);
  assert.deepEqual([ids('S02'), ids('s01 '), ids('COPY'), ids(''), ids('S9')], [['s02', 'copy'], ['s01'], ['copy'], [], []]);
});
