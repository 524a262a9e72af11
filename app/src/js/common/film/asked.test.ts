import assert from 'node:assert/strict';
import { test } from 'node:test';
import { film, written } from '../../../../../test/support/filmNotation.ts';
import { theLookOf } from './asked.ts';

test('a step takes back what was made for the user, and no picture that others have given the shot in the same moment', () => {
  const cases: [what: string, after: string, answer: object, back: string][] = [
    ['a new still', 'A 1::new 2::theirs', { ok: true, relativePath: 'new' }, 'A 1::old 2::theirs'],
    ['theirs, the new still being one of the versions', 'A 1::theirs 2', { ok: true, relativePath: 'new', isVersion: true }, 'A 1::theirs 2'],
    ['a shot that is gone', 'A 2', { ok: true, relativePath: 'new', persistWarning: 'Target shot was deleted.' }, 'A 2'],
  ];
  for (const [what, after, answer, back] of cases) {
    assert.equal(written(theLookOf('1')(film(after), film('A 1::old 2'), JSON.stringify(answer))), back, what);
  }
});
