/*
 * Runs the play order and the anchor repair on small acts built from text. The helpers turn
 * strings into acts and turn results back into strings, so a whole board compares as one line. The
 * first tests read the order through `orderedShots` and `filmOrder`. The later ones change a main
 * line and check which anchors `repairAnchors` rewrites in place, along with its counts.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOrder, orderedShots, repairAnchors, resolveAnchorId, snapshotMainLines } from './film-order.ts';
import type { Act, Shot } from './records.ts';

/** Shots as "id:CODE>anchor", layers as texts of them, so that a case reads like the board. */
function shot(text: string): Shot {
  const [name = '', insertAfter = ''] = text.split('>');
  const [id = '', code = ''] = name.split(':');
  return { id, code, insertAfter } as Shot;
}
/**
 * The first text becomes the main line, the others insert layers. An empty text gives a layer
 * without shots, since the filter drops the empty piece.
 */
const act = (id: string, ...layers: string[]): Act =>
  ({ id, layers: layers.map((shots) => ({ shots: shots.split(' ').filter(Boolean).map(shot) })) }) as unknown as Act;

const film = (): Act[] => [act('one', 'a1:S01 a2:S02 a3:S03', 'i1>a2 i2 i3>S01', 'i4>a2 i5>zz')];
const ids = (shots: Shot[]): string => shots.map(({ id }) => id).join(' ');
/**
 * Skips the main line, so a shot moved down to another layer shows up here with its new anchor.
 */
const anchors = (acts: Act[]): string =>
  acts.flatMap(({ layers }) => layers.slice(1).flatMap(({ shots }) => shots))
    .map(({ id, insertAfter }) => `${id}>${insertAfter}`).join(' ');

test('inserts play behind their main-line shot, the rest at the end of the act', () => {
  assert.equal(ids(orderedShots(film())), 'a1 i3 a2 i1 i4 a3 i2 i5');
  const refused = { keep: ({ id }: Shot) => id !== 'a2' && id !== 'i4' };
  assert.equal(ids(orderedShots(film(), refused)), 'a1 i3 i1 a3 i2 i5', 'a cutaway outlives its main shot');
  assert.equal(ids(orderedShots(film(), { includeLayer: (_, li) => li === 0 })), 'a1 a2 a3');

  // Without the main line in the selection nothing is anchored, and inserts keep the order of
  // their layers.
  const insertsOnly = filmOrder(film(), { includeLayer: (_, li) => li > 0 });
  assert.equal(ids(insertsOnly.map((entry) => entry.shot)), 'i1 i2 i3 i4 i5');
  assert.ok(insertsOnly.every(({ anchorId, insert }) => insert && anchorId === null));
});

test('entries say where a shot stands, counting the acts that were skipped', () => {
  // The empty act yields no entries but still counts, so the last act has index 2. Its `i2` names
  // a shot of the folded act, and anchors resolve only within their own act.
  const acts = [{ ...act('folded', 'x'), collapsed: true }, {} as Act, act('two', 'b1', 'i1>b1 i2>x')];
  const entries = filmOrder(acts, { skipCollapsedActs: true });
  assert.deepEqual(entries.map(({ shot: { id }, ai, li, anchorId }) => [id, ai, li, anchorId]), [
    ['b1', 2, 0, null],
    ['i1', 2, 1, 'b1'],
    ['i2', 2, 1, null],
  ]);
  assert.deepEqual(filmOrder(undefined), []);
});

test('an insert plays once when an old file holds its main-line shot twice', () => {
  assert.equal(ids(orderedShots([act('one', 'a1 a1', 'i1>a1')])), 'a1 i1 a1');
});

test('an anchor names an id before a code, and codes exactly', () => {
  // The first shot has the code S02 and the second has it as its id; the id wins although it
  // stands later.
  const main = [shot('x:S02'), shot('S02:S01')];
  assert.equal(resolveAnchorId(main, 'S02'), 'S02');
  assert.equal(resolveAnchorId(main, 'S01'), 'S02');
  assert.equal(resolveAnchorId(main, 's01'), null);
  assert.equal(resolveAnchorId([shot('x')], ''), null);
});

test('anchors survive a change of structure', () => {
  const main = (acts: Act[]): Shot[] => acts[0]!.layers[0]!.shots;
  const moveDown = (acts: Act[], ...moved: string[]): void => {
    // Must be picked out before the next line takes these shots off the main line.
    const leaving = main(acts).filter(({ id }) => moved.includes(id));
    acts[0]!.layers[0]!.shots = main(acts).filter(({ id }) => !moved.includes(id));
    acts[0]!.layers[2]!.shots.push(...leaving);
  };
  // The numbers are canonical, repaired, cleared and adopted. With a2 deleted, i1 and i4 fall back
  // to a1 (two repaired), i3 turns from S01 into a1 (one canonical) and i5 loses the unknown zz
  // (one cleared).
  const cases: [string, (acts: Act[]) => void, string, number[]][] = [
    ['a deleted shot', (acts) => main(acts).splice(1, 1), 'i1>a1 i2> i3>a1 i4>a1 i5>', [1, 2, 1, 0]],
    ['the first shots deleted', (acts) => main(acts).splice(0, 2), 'i1>a3 i2> i3>a3 i4>a3 i5>', [0, 3, 1, 0]],
    ['the main line deleted', (acts) => main(acts).splice(0), 'i1> i2> i3> i4> i5>', [0, 0, 4, 0]],
    ['shots moved to a layer', (acts) => moveDown(acts, 'a1', 'a3'), 'i1>a2 i2> i3>a2 i4>a2 i5> a1> a3>a2', [0, 1, 1, 1]],
    [
      'an insert moved to the main line',
      (acts) => main(acts).push(acts[0]!.layers[1]!.shots.shift()!),
      'i2> i3>a1 i4>a2 i5>',
      [1, 0, 2, 0],
    ],
  ];
  for (const [name, change, expected, [canonical, repaired, cleared, adopted]] of cases) {
    const acts = film();
    const before = snapshotMainLines(acts);
    change(acts);
    assert.deepEqual(repairAnchors(acts, before), { canonical, repaired, cleared, adopted }, name);
    assert.equal(anchors(acts), expected, name);
    assert.ok(main(acts).every(({ insertAfter }) => !insertAfter), name);
    // A second repair finds nothing left to change.
    assert.deepEqual(repairAnchors(acts), { canonical: 0, repaired: 0, cleared: 0, adopted: 0 }, name);
  }
});

test('without a snapshot a dangling anchor is cleared, also one that names another act', () => {
  const acts = [...film(), act('', 'b1', 'i6>a1')];
  assert.deepEqual(repairAnchors(acts), { canonical: 1, repaired: 0, cleared: 2, adopted: 0 });
  assert.equal(anchors(acts), 'i1>a2 i2> i3>a1 i4>a2 i5> i6>');
});
