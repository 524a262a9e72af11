import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Loose, Project, Shot } from '../../project/records.ts';
import { recurringCast, recurringTerms, taggedWithoutSheet } from './recurringCast.ts';

const film = (shots: Loose<Shot>[], more: Loose<Project> = {}): Loose<Project> => ({
  ...more,
  acts: [{ layers: [{ shots }, {}] }, {}],
});

test('a character on several shots without a picture is certain', () => {
  const characters = [
    { id: 'c1', name: 'Mara', references: [] },
    { id: 'c2', name: ' Tom ' },
    { id: 'c3', name: 'Ute', references: [''] },
    { id: 'c4', name: 'Kim' },
  ];
  const shots = [
    { code: 'A1', characters: ['c1', 'c3', 'c4', 'c4'] },
    { code: 'A1', characters: ['c4'] },
    { code: 'A2', characters: ['MARA ', 'c2', 'c3', 'nobody'] },
    { id: 's3', characters: ['tom'] },
    { characters: ['c2'] },
  ];
  assert.deepEqual(
    taggedWithoutSheet(film(shots, { characters })).map(({ id, shots: codes, count }) => [id, codes, count]),
    [['c2', ['A2', 's3', '?'], 3], ['c1', ['A1', 'A2'], 2]],
  );
});

test('words that recur are candidates, unless they name someone already', () => {
  const cases: [string[], [string, number][]][] = [
    [['Der Hund bellt', 'Zwei Hunde laufen'], [['hund', 2]]],
    [['Hunde laufen', 'Ein Hund'], [['hund', 2]]],
    [['Radfahrer', 'Ein Radfahrer. Ein Radfahrer!'], [['radfahrer', 2]]],
    [['A truck, a cat', 'The truck; the cat'], []],
    [['Jürgen Weiß waits', 'Jürgen Weiß leaves'], []],
    [['Die Straße im Licht', 'the STRASSE, Straße-light'], [['straße', 2]]],
  ];
  for (const [stories, terms] of cases) {
    const project = film(
      stories.map((story, index) => ({ code: `A${index}`, story, desc: 'dragon' })),
      { characters: [{ name: 'Red Truck' }, { name: 'Jürgen Weiß' }] },
    );
    assert.deepEqual(recurringTerms(project).map(({ term, count }) => [term, count]), terms, stories.join(' / '));
  }
});

test('the lists stay short, the counts true', () => {
  const words = [...'nmlkjihgfedcba'].map((letter) => `${letter}wort`);
  const shots = Array.from({ length: 13 }, (_, index) => ({
    code: `A${index}`,
    desc: index < 2 ? `zebra ${words.join(' ')}` : 'zebra',
  }));
  const terms = recurringTerms(film(shots));
  assert.deepEqual(terms.map(({ term }) => term), ['zebra', ...words.toSorted().slice(0, 11)]);
  assert.deepEqual([terms[0]?.count, terms[0]?.shots.length], [13, 12]);
});

test('the hint speaks of the lists that hold something', () => {
  const { hint } = recurringCast(film([{ code: 'A1', desc: 'zebra' }, { code: 'A2', desc: 'zebra' }]));
  assert.match(hint, /^ANYONE WHO APPEARS TWICE.*dogs\. The entries under `candidates`.* Say all of this/);
  const half = { acts: 'none', characters: 'Mara' } as unknown as Project;
  for (const project of [null, half, film([])]) {
    assert.deepEqual(recurringCast(project), { certain: [], candidates: [], hint: '' });
  }
});
