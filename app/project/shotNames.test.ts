import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOfActs } from '../../test/support/edits.ts';
import { boardShots } from './boardOrder.ts';
import { shotNames } from './shotNames.ts';

test('a shot is called by its code only where no other would answer to it', () => {
  const film = filmOfActs([
    [{ id: 'a', code: 'S01' }, { id: 'b', code: 'S02' }, { id: 'c', code: '' }],
    [{ id: 'copy', code: ' s01' }, { id: 'd' }],
  ]);
  assert.deepEqual(boardShots(film).map(shotNames(film)), [
    { code: 'a', shownCode: 'S01' }, { code: 'S02' }, { code: 'c' }, { code: 'copy', shownCode: 's01' }, { code: 'd' },
  ]);
});
