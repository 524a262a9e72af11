/*
 * Checks which records snapshots and revived states share, not just that their content is equal.
 * Films are written in a short notation, and `written` turns them back into text to compare
 * content. Identity checks then show which records were reused.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { film, written } from '../../test/support/filmNotation.ts';
import { revive, snapshot } from './snapshot.ts';

const shotsIn = ({ acts }: ReturnType<typeof film>) => acts[0]!.layers.flatMap(({ shots }) => shots);

test('a snapshot shares what is the same with the one before and stays as it is', () => {
  const board = film('A 1 2:old | B 3');
  const before = snapshot(board);
  Object.assign(shotsIn(board)[0]!, { _thumb: '.thumbs/1.jpg', num: '07' });
  // Both keys are skipped as page-only, so no level sees a change and the earlier snapshot itself
  // comes back.
  assert.equal(snapshot(board, before), before, 'what only the page knows is no change');

  shotsIn(board)[1]!.desc = 'new';
  board.acts[0]!.layers[0]!.shots.unshift(...film('A 4').acts[0]!.layers[0]!.shots);
  const after = snapshot(board, before);
  assert.deepEqual([written(before), written(after)], ['A 1 2:old | B 3', 'A 4 1 2:new | B 3']);
  // The new shot pushed this one from place 0 to 1; it is matched by id, so its record is still
  // shared.
  assert.equal(shotsIn(after)[1], shotsIn(before)[0]);
  assert.equal(after.acts[0]!.layers[1], before.acts[0]!.layers[1]);
});

test('a state put back keeps the records that were the same, and takes none from its own snapshot', () => {
  const wanted = 'A 1 2:text 3 | B 4';
  const cases: [board: string, kept: string][] = [
    [wanted, '1 2 3 4'],
    ['A 3 2 1 | B 4', '1 3 4'],
    ['A 2 | B 4:new', ''],
    ['A | B 1 2 3 4 5', '4'],
    ['A 1 1 2 | C 3', '1'],
  ];
  for (const [now, kept] of cases) {
    const board = film(now);
    const taken = snapshot(board);
    // Built on `taken`, because `revive` recognises an unchanged record only by its being the same
    // object in both snapshots.
    const state = snapshot(film(wanted), taken);
    const back = revive(state, taken, board);
    assert.equal(written(back), wanted, now);
    const own = shotsIn(board);
    assert.equal(shotsIn(back).filter((shot) => own.includes(shot)).map(({ id }) => id).join(' '), kept, now);
    assert.ok(!shotsIn(back).some((shot) => shotsIn(state).includes(shot)), `${now}: an edit would change the snapshot`);
  }
});
