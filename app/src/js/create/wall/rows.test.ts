/*
 * Checks how a film becomes cards, how cards become rows with a height and a position, and which
 * rows are picked for a given scroll position. The expected numbers follow from one fixed
 * geometry, so a change to the first size or to its row heights changes them too.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { film } from '../../../../../test/support/filmNotation.ts';
import type { Project } from '../../../../project/records.ts';
import { SB_SIZES, sbGeom } from './geometry.ts';
import { isCardRow, nearRows, sbBlocks, sbLayout } from './rows.ts';

const geometry = sbGeom(SB_SIZES[0]!, 16 / 9);
const layout = ({ acts }: Pick<Project, 'acts'>) => sbLayout(sbBlocks(acts), geometry, ({ title }, index) => title || `ACT ${index + 1}`);

test('inserts hang on the card of their shot, and each that hangs on none has its own', () => {
  const cases: [film: string, cards: string][] = [
    ['A 1 2 3 | B 4>2 5>2 | C 6>1', '1:1+6 3:2+4+5 6:3'],
    ['A 1 | B 2 || A 3 | B 4>1 5>3', '1:1 2:2? 3:3+5 5:4?'],
    ['A | B 1 2>9', '1:1? 2:2?'],
  ];
  // Numbers count inserts as well: after shot 1 and its insert 6, shot 2 is number 3.
  for (const [written, cards] of cases) {
    const seen = sbBlocks(film(written).acts).map(
      ({ no, main, inserts, isOrphan }) => `${no}:${[main, ...inserts].map(({ shot }) => shot.id).join('+')}${isOrphan ? '?' : ''}`,
    );
    assert.equal(seen.join(' '), cards, written);
  }
});

test('cards stand in rows below the heading of their act, which acts of one name share', () => {
  const { acts } = film('A 1 2 3 4 5 | B 6>5 || A 7 || A 8');
  Object.assign(acts[0]!, { title: '' });
  Object.assign(acts[1]!, { title: 'Night' });
  Object.assign(acts[2]!, { title: 'Night' });
  const { rows, total } = layout({ acts });
  const seen = rows.map((row) => [row.y, isCardRow(row) ? row.items.map(({ main }) => main.shot.id).join('') : row.title]);
  // A plain row is 333 high. The row of shot 5 is 409, from 385 to 794, because one of its cards
  // has an insert.
  assert.deepEqual(seen, [[0, 'ACT 1'], [52, '1234'], [385, '5'], [794, 'Night'], [846, '78']]);
  assert.equal(total, 846 + 333);
});

test('of a long film only the rows near the view are built', () => {
  const { rows } = layout(film(`A ${Array.from({ length: 1300 }, (_, index) => index).join(' ')}`));
  // 1300 shots at four to a row make 325 rows, and the heading is one more.
  assert.equal(rows.length, 326);
  const cases = [[0, 0, 5], [50_000, 148, 156], [1e6, 326, 326]];
  for (const [top, from, to] of cases) assert.deepEqual(nearRows(rows, top!, 700, geometry), [from, to], String(top));
});
