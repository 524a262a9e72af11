import assert from 'node:assert/strict';
import { test } from 'node:test';
import { placeStrip, stretchOf } from '../stripPlace.ts';
import { notches, pipsOf } from './rules.ts';

test('exactly one lamp shows the place in the film, however long it is', () => {
  for (const shots of [1, 3, 48, 49, 1300]) {
    for (let selected = 0; selected < shots; selected += 1) {
      const pips = pipsOf(shots, selected);
      assert.equal(pips.length, Math.min(shots, 48));
      const place = pips.indexOf('current');
      assert.ok(place >= 0 && pips.every((pip, index) => pip === (index < place ? 'lit' : index > place ? '' : 'current')));
    }
  }
  assert.deepEqual(pipsOf(0, 0), ['', '', '', '']);
});

test('the wheel turns a shot for each notch, also when its way comes in crumbs', () => {
  const passed = notches();
  assert.deepEqual([39, 1, 100, 19, 1, -60, -20].map(passed), [0, 1, 2, 0, 1, -1, -1]);
});

test('the strip keeps the selected frame in sight and ends where the film ends', () => {
  const cases: [shots: number, selected: number, offset: number, caret: number][] = [
    [12, 0, 39, 74],
    [12, 11, 39, 1042],
    [1300, 0, 12, 47],
    [1300, 600, -52277, 558],
    [1300, 1299, -113278, 1069],
  ];
  for (const [shots, selected, offset, caret] of cases) {
    const [from, to] = stretchOf(shots, selected);
    assert.ok(to - from <= 49);
    assert.deepEqual(placeStrip(shots, selected, from), { offset, caret, start: from * 88 });
  }
});
