import assert from 'node:assert/strict';
import { test } from 'node:test';
import { lengthChosen, recast } from './shotChoices.ts';

test('whoever others have tagged meanwhile stays, and whoever they took out is not brought back', () => {
  const cases: [now: string, before: string, chosen: string, cast: string][] = [
    ['ab', 'ab', 'abc', 'abc'],
    ['abx', 'ab', 'bc', 'bxc'],
    ['a', 'ab', 'abc', 'ac'],
    ['abc', 'ab', 'abc', 'abc'],
  ];
  for (const [now, before, chosen, cast] of cases) assert.equal(recast([...now], [...before], [...chosen]).join(''), cast, `${now} ${chosen}`);
});

test('a length that somebody has chosen outlasts the cut, which trims spoken shots to their line', () => {
  assert.deepEqual([lengthChosen(8, { vo: 'Wait!' }), lengthChosen(8, { vo: ' ' })], [{ duration: 8, lockDur: true }, { duration: 8 }]);
});
