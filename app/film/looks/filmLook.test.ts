/*
 * Pins the order of precedence in filmLook.ts: a named wish beats the film's lookStyle, that beats
 * its stylePrefix, and the genre of the cut comes last. Both tests run tables against a film cut
 * as 'horror'.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { effectiveLook, lookByCut } from './filmLook.ts';

test('a film looks as somebody has said, and like the genre of its cut only where nobody has', () => {
  const cases: [image: object, wanted: string | undefined, look: string][] = [
    [{}, undefined, 'horror'],
    [{ stylePrefix: 'Summer light' }, 'auto', ''],
    [{ stylePrefix: ' ' }, 'auto', 'horror'],
    [{ stylePrefix: 'Summer light', lookStyle: 'drama' }, '', 'drama'],
    [{ lookStyle: 'none' }, 'auto', ''],
    [{ lookStyle: 'drama' }, 'none', ''],
    [{ lookStyle: 'none' }, 'anime', 'anime'],
  ];
  for (const [image, wanted, look] of cases) {
    assert.equal(effectiveLook({ ai: { image }, cutGenre: 'horror' }, wanted), look, JSON.stringify([image, wanted]));
  }
});

test('another rhythm changes the look of a film that has none of its own', () => {
  // 'uniform' names no look, so the answer is '' and not undefined: the look of 'horror' goes
  // away.
  const looks = [{}, { lookStyle: 'drama' }].map((image) => ['uniform', 'horror', 'action'].map((cut) => lookByCut({ ai: { image }, cutGenre: 'horror' }, cut)));
  assert.deepEqual(looks, [['', undefined, 'action'], [undefined, undefined, undefined]]);
});
