import assert from 'node:assert/strict';
import { test } from 'node:test';
import { accountOf } from './account.ts';

test('an account names what is missing, and nothing else', () => {
  const whole = {
    shotCount: 1, pages: 1, panelSaved: 1, missBox: 0, emptyCells: 0, withStory: 1, withoutStory: 0, wholePages: [], pagesAside: [],
    unreadPages: [], usage: { input_tokens: 0, output_tokens: 0 },
  };
  assert.deepEqual(accountOf(whole), ['1 shot from 1 page, 1 drawing saved.']);
  const unreadPages = [1, 2, 3, 7].map((page) => ({ page, error: page === 7 ? 'Busy.' : 'Wrong key.' }));
  const lines = accountOf({ ...whole, missBox: 3, emptyCells: 1, wholePages: [2, 4, 5], unreadPages });
  assert.deepEqual(lines.slice(1).map((line) => line.slice(0, 46)), [
    'Claude could not read pages 1–3: Wrong key.',
    'Claude could not read page 7: Busy.',
    '2 shots without a picture: the drawing was not',
    '1 shot without a picture: nothing is drawn the',
    'Of what could not be read, page 2 became one s',
    'No panels were found on pages 4–5. Each is one',
  ]);
});
