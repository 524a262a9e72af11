import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ORIGIN } from '../../../core/address.ts';
import { assetUrl, toSrc, toThumbSrc } from './mediaAddresses.ts';

const media = (path: string) => `${ORIGIN}/asset/${path}`;

test('every way a film stores a path leads to its file', () => {
  const cases: [unknown, string, string][] = [
    ['C:\\films\\x y.png', '', media('C:/films/x%20y.png')],
    ['stills/take #2?.png', 'D:\\My Film', media('D:/My%20Film/stills/take%20%232%3F.png')],
    [{ src: 'a.png', _cv: 123 }, '/p', media('/p/a.png?v=123')],
    [{ src: { path: '/p/100%.png' } }, '', media('/p/100%25.png')],
    ['file:///C:/x%20y.png', '/p', media('C:/x%20y.png')],
    [{ src: 'zemro://asset//p/a.png?v=1', _cv: 2 }, '/p', media('/p/a.png?v=1&v=2')],
    [{ src: 'https://example.org/a.png', _cv: 2 }, '/p', 'https://example.org/a.png'],
    ['data:image/png;base64,AA', '/p', 'data:image/png;base64,AA'],
    ['broken \uD800 name.png', '/p', media('/p/broken%20%EF%BF%BD%20name.png')],
    ['take: one.png', '/p', media('/p/take:%20one.png')],
    ['stills\\1.png', '/p/My\\film', media('/p/My%5Cfilm/stills/1.png')],
    ['a.png', '', ''],
    [{ src: 7 }, '/p', ''],
    [null, '/p', ''],
  ];
  for (const [stored, folder, expected] of cases) {
    const address = toSrc(stored, folder);
    assert.equal(address, expected);
    assert.equal(toSrc(address, folder), address, 'an address stays one');
  }
});

test('a card shows its thumbnail once there is one', () => {
  const shot = { src: 'a.png', _cv: 5 };
  assert.equal(toThumbSrc(shot, '/p'), media('/p/a.png?v=5'));
  assert.equal(toThumbSrc({ ...shot, _thumb: '.thumbs/1.jpg' }, '/p'), media('/p/.thumbs/1.jpg?v=5'));
  assert.equal(toThumbSrc({ ...shot, _thumb: '.thumbs/1.jpg?v=7' }, '/p'), media('/p/.thumbs/1.jpg?v=7'));
});

test('pictures made on the page keep their address', () => {
  assert.equal(assetUrl('blob:abc'), 'blob:abc');
});
