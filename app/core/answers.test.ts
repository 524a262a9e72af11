/*
 * Checks which sentence `messageOf` makes of a failure, from the error's code and path.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { messageOf } from './answers.ts';

test('what the disk refuses is told in the user’s words', () => {
  const refused = (code: string, path?: string): Error => Object.assign(new Error(`${code}: as the system says`), { code, path });
  // The two lock and JSON paths lose only their temporary ending, while a name such as
  // `.k3rn0d1d.tmp.film.mp4` goes entirely and leaves the folder. Without a path, or with a code
  // outside the table such as EXDEV, the error's own message stays.
  const cases: [unknown, string][] = [
    [refused('ENOSPC', '/film/a.png'), 'The disk is full.'],
    [refused('EACCES', '/film/a.png'), 'You have no permission for this: /film/a.png'],
    [refused('EROFS', '/film/.zemro-lock.k3rn0d1dk3rn.tmp'), 'The disk is write-protected: /film/.zemro-lock'],
    [refused('EROFS', '/film/a.json.tmp'), 'The disk is write-protected: /film/a.json'],
    [refused('EACCES', '/film/.k3rn0d1d.tmp.film.mp4'), 'You have no permission for this: /film'],
    [refused('EACCES'), 'EACCES: as the system says'],
    [refused('EXDEV', '/film/a.png'), 'EXDEV: as the system says'],
    ['a bare text', 'a bare text'],
  ];
  for (const [error, sentence] of cases) assert.equal(messageOf(error), sentence);
});
