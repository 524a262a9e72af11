import assert from 'node:assert/strict';
import { test } from 'node:test';
import { namesPath } from './paths.ts';

test('a path counts as said when it stands whole in what the user wrote', () => {
  const cases: [text: string, path: string, isSaid: boolean][] = [
    ['Read /home/ann/fog.txt, please', '/home/ann/fog.txt', true],
    ['"/home/ann/My film/fog.txt"', '/home/ann/My film/fog.txt', true],
    ['Take ~/fog.txt.', '/home/ann/fog.txt', true],
    ['Take ~/fog.txt', '~/fog.txt', true],
    ['C:\\Films\\fog.txt', 'C:/Films/fog.txt', true],
    ['Look into /home/ann/film/ and /home/ann/other', '/home/ann/film', true],
    ['/home/ann/film/fog.txt', '/home/ann/film', false],
    ['/home/ann/My film/fog.txt', '/home/ann/My', false],
    ['/mnt/home/ann/fog.txt', '/home/ann/fog.txt', false],
    ['/home/ann/fog.txt.old', '/home/ann/fog.txt', false],
    ['Read the diary in my home folder', '/home/ann/diary.txt', false],
    ['Join act 1 / act 2', '/', false],
    ['Anything', '', false],
  ];
  for (const [text, path, isSaid] of cases) assert.equal(namesPath(text, path, '/home/ann'), isSaid, `${path} in ${text}`);
});
