import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newShot } from '../../../../project/newShot.ts';
import type { Project, Shot } from '../../../../project/records.ts';
import { excerptOf, findInShots, replaceInShots } from './textSearch.ts';

const filmOf = (...shots: Partial<Shot>[]) =>
  ({ acts: [{ layers: [{ shots: shots.map((fields) => newShot(fields)) }] }] }) as unknown as Project;

test('a text is found as it was typed, in any letter case', () => {
  const film = filmOf(
    { id: 'code', code: 'S1.5' },
    { id: 'desc', desc: 'The driver says: “1x5?”' },
    { id: 'notes', notes: 'Ask about s1.5 (again)' },
    { id: 'title', title: 'S1.5' },
    { id: 'mac', code: 'KÜCHE'.normalize('NFD'), desc: 'Die Straße' },
  );
  const cases: [query: string, found: string][] = [
    ['s1.5', 'code notes'], ['1x5?', 'desc'], ['(AGAIN)', 'notes'], ['küche', 'mac'], ['STRASSE', 'mac'], ['🎬', ''], ['$', ''], ['[', ''], ['\\', ''], ['', ''],
  ];
  for (const [query, found] of cases) {
    assert.equal(findInShots(film, query).map(({ shot }) => shot.id).join(' '), found, query);
  }
});

test('an excerpt shows the words around a match, and says where it was cut', () => {
  const cases: [shot: Partial<Shot>, shown: string][] = [
    [{ desc: 'Rain.', title: 'The rain begins' }, 'The |rain| begins'],
    [{ desc: 'Rain' }, '|Rain|'],
    [{ notes: `${'a'.repeat(21)}rain${'b'.repeat(61)}` }, `…${'a'.repeat(20)}|rain|${'b'.repeat(60)}…`],
  ];
  for (const [shot, shown] of cases) {
    const { before, match, after } = excerptOf(newShot(shot), 'rain');
    assert.equal([before, match, after].join('|'), shown);
  }
});

test('a replacement changes every place in the shots that were found', () => {
  const fields = { code: 'CAR 1', desc: 'A car. The CAR stops.', title: 'Car', notes: '' };
  const cases: [query: string, replacement: string, count: number, changes: Partial<Shot>][] = [
    ['car', 'bus', 4, { code: 'bus 1', desc: 'A bus. The bus stops.', title: 'bus' }],
    ['.', ' …', 2, { desc: 'A car … The CAR stops …' }],
    ['car', '[$&]', 4, { code: '[CAR] 1', desc: 'A [car]. The [CAR] stops.', title: '[Car]' }],
    ['stops', '$1 $$5 \\n', 1, { desc: 'A car. The CAR $1 $5 \\n.' }],
    ['a car', 'A car', 1, {}],
  ];
  for (const [query, replacement, count, changes] of cases) {
    const shot = newShot(fields);
    const expected = Object.keys(changes).length ? [{ shot, changes }] : [];
    assert.deepEqual(replaceInShots([shot], query, replacement), { count, changed: expected }, query);
  }
});
