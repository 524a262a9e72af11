import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOfActs } from '../../../test/support/edits.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Shot } from '../../project/records.ts';
import { imageTargets, isEmpty, shouldSkipExisting, videoTargets, voTargets, type PaidScope } from './paidWork.ts';

test('a run is for the shots that can have a piece and, when it fills gaps, have none', () => {
  const film = filmOfActs([
    [
      { id: 'bare', code: 'S1' },
      { id: 'still', code: 'S2', src: 'a.jpg', vo: 'Go.' },
      { id: 'clip', code: 'S3', src: 'a.jpg', video: 'a.mp4', vo: 'Go.', voAudio: 'a.mp3' },
    ],
    [{ id: 's1', code: 'S1', src: ' ' }],
  ]);
  film.acts[0]!.layers.push({ ...film.acts[0]!.layers[0]!, title: 'BG', shots: [{ ...boardShots(film)[1]!, id: 'background', code: 'BG 01' }] });
  const codes = ['S1', 'clip', 'nobody', ''];
  const cases: [PaidScope, string[], string[], string[]][] = [
    ['missing', ['bare', 's1'], ['still'], ['still']],
    ['all', ['bare', 'still', 'clip', 's1'], ['still', 'clip'], ['still', 'clip']],
    ['shots', ['bare', 'clip', 's1'], ['clip'], ['clip']],
  ];
  for (const [scope, images, clips, voices] of cases) {
    assert.deepEqual(
      [imageTargets, videoTargets, voTargets].map((targetsOf) => targetsOf(film, scope, codes)),
      [images, clips, voices],
      scope,
    );
  }
  assert.deepEqual(imageTargets(film, 'shots'), []);
  assert.deepEqual(imageTargets(film, 'shots', ['s1']), ['s1'], 'its id, which another shot has as its code');
  assert.deepEqual(videoTargets(film, 'shots', ['bg 01']), ['background']);
  const finished = boardShots(film).find(({ id }) => id === 'clip')!;
  assert.deepEqual([shouldSkipExisting('missing', 'voice', finished), shouldSkipExisting('all', 'voice', finished)], [true, false]);
});

test('words, staging or a picture of its own give a shot something to draw', () => {
  const cases: [shot: Partial<Shot>, typed: string, empty: boolean][] = [
    [{}, '', true], [{ desc: ' ', references: [''] }, ' ', true],
    [{ desc: 'A door' }, '', false], [{ blocking: 'Ann left, Ben right' }, '', false], [{ references: ['a.jpg'] }, '', false], [{}, 'A door', false],
  ];
  for (const [shot, typed, empty] of cases) assert.equal(isEmpty({ desc: '', references: [], ...shot }, typed), empty, JSON.stringify([shot, typed]));
});
