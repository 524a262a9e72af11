import assert from 'node:assert/strict';
import { test } from 'node:test';
import { clampNumber, cutText, isSafeRelPath, readNumber, safeColour, shortened } from './values.ts';

test('numbers are read from what people and models write', () => {
  const cases: [unknown, number][] = [
    ['2.5', 2.5], [' 7 ', 7], ['', 0], ['  ', 0], [null, 0], [true, 1], [false, 0], ['1e3', 1000], ['.5', 0.5],
    ['abc', NaN], ['0x10', NaN], ['12px', NaN], [undefined, NaN], [{}, NaN], [[], NaN], [Infinity, NaN], ['Infinity', NaN],
  ];
  for (const [value, expected] of cases) assert.equal(readNumber(value), expected, JSON.stringify(value));
  assert.equal(clampNumber('900', 1, 600, 3), 600);
  assert.equal(clampNumber(undefined, 1, 600, 3), 3);
});

test('a relative path may not leave its folder', () => {
  for (const path of ['ai-generated/a.jpg', 'a..b/c.png', 'x\\y.png']) assert.ok(isSafeRelPath(path), path);
  for (const path of ['', ' ', '/etc/x', '\\\\share\\x', 'C:/x.png', 'a/../../b', '..', '..\\x', 'a'.repeat(401), null]) {
    assert.ok(!isSafeRelPath(path), String(path));
  }
});

test('only plain hexadecimal colours reach a style', () => {
  assert.equal(safeColour('#00F0FF'), '#00F0FF');
  for (const value of ['red', '#12', '#00F0FF;background:url(x)', '#123456789', 7]) assert.equal(safeColour(value, '#888888'), '#888888');
});

test('a cut never leaves half an emoji, which services refuse', () => {
  assert.equal(cutText('ab🎬c', 3), 'ab');
  assert.equal(cutText('ab🎬c', 4), 'ab🎬');
  assert.equal(shortened('a  b\n🎬 and more', 6), 'a b…');
});
