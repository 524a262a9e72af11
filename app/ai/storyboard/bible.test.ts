/*
 * Checks that a bible can be put among notes, replaced, edited and taken out again without harm to
 * the notes.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { bibleIn, withBible } from './bible.ts';

test('a bible takes the place of the one before it, and is found again as it was edited', () => {
  const first = withBible('Set in 1970.', 'Mara: red coat\n\nThe car: silver\n');
  assert.match(first, /^CONTINUITY BIBLE — .*:\nMara: red coat\nThe car: silver\n\nSet in 1970\.$/);
  // The old bible stands between two notes here; both must outlive it.
  const second = withBible(`No music.\n\n${first}`, 'Mara: blue coat');
  assert.match(second, /:\nMara: blue coat\n\nNo music\.\n\nSet in 1970\.$/);
  assert.equal(bibleIn(second.replace('blue', 'green')), 'Mara: green coat');
  assert.deepEqual(['', 'Only notes.', withBible('', '')].map(bibleIn), ['', '', '']);
  // Emptying the first line leaves a blank one inside the bible, which must not end it early.
  const emptied = withBible('Set in 1970.', 'Mara: red coat\nThe car: silver\nMood: cold').replace('Mara: red coat', '');
  assert.equal(bibleIn(emptied), 'The car: silver\nMood: cold');
  assert.equal(withBible(emptied, ''), 'Set in 1970.');
});
