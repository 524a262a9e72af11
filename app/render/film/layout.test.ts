import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cutPieces, layOut, lengthOf, type Picture } from './layout.ts';
import { cutStretches, type Sound } from './sound.ts';

const picture = (duration: number, more: Partial<Picture> = {}): Picture => ({
  shotId: '', kind: 'still', input: '', still: '', length: 0, isSilentlyHd: false, trimStart: 0, speed: 1, opacityKeyframes: [], grade: null, duration, ...more,
});

test('a long film stays on its clock', () => {
  const shots = Array.from({ length: 2000 }, () => picture(2.97));
  assert.equal(layOut(shots, 24).at(-1)!.at, Math.round(1999 * 2.97 * 24));
  // Gaps too short for a filler lengthen the shot before them.
  const placed = layOut(shots.map((shot, i) => ({ ...shot, startTime: i * 3 })), 24);
  assert.equal(placed.at(-1)!.at, 1999 * 72);
});

test('the parts of a film follow each other without a gap, whatever the range', () => {
  const placed = layOut([picture(2), picture(70), picture(1), picture(3)], 24, 12);
  assert.equal(lengthOf(placed), (76 - 1.5) * 24);
  for (const range of [undefined, [30, 1500], [40, 46]] as const) {
    const [first, end] = range ?? [0, lengthOf(placed)];
    const pieces = cutPieces(placed, 24, 12, [first, end]);
    let at: number = first;
    for (const piece of pieces) {
      assert.equal(piece.at, at);
      assert.ok(piece.frames > 0 && piece.frames <= 30 * 24);
      for (const { source, from } of piece.shown) assert.ok(from >= 0 && from + piece.frames <= Math.round(source.duration * 24));
      at += piece.frames;
    }
    assert.equal(at, end);
  }
});

test('sound is mixed in stretches that part where nothing is heard', () => {
  const sound = (startTime: number, duration: number): Sound => ({
    shotId: '', input: '', startTime, duration, inOffset: 0, gain: 1, volumeKeyframes: [], speed: 1, bed: false,
  });
  const spoken = Array.from({ length: 900 }, (_, i) => sound(i * 3 + 0.5, 2));
  const stretches = cutStretches([sound(0, 20), ...spoken], 0, 2700);
  assert.deepEqual([stretches[0]!.from, stretches.at(-1)!.to], [0, 2700]);
  stretches.slice(1).forEach(({ from }, i) => {
    assert.equal(from, stretches[i]!.to);
    assert.ok(!spoken.some(({ startTime }) => startTime < from - 0.01 && startTime + 2 > from + 0.01), `${from}`);
  });
  assert.ok(stretches.every(({ sounds }) => sounds.length < 70));
  // Music under a whole film leaves no such place.
  assert.deepEqual(cutStretches([sound(0, 400)], 0, 400).map(({ to }) => to), [180, 360, 400]);
});
