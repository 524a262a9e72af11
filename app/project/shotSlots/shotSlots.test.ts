/*
 * Runs the slot operations on small films held in memory and checks both the answer and the board
 * they leave behind. The operations change the project they are given, so each case that alters or
 * compares a board starts from a newly built one. Boards are compared as one line of text, which
 * makes a lost, doubled or misplaced shot visible at once. The last test first orders a film with
 * `filmOrder` and then narrows it with `pickCutEntries`.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOrder } from '../film-order.ts';
import type { Act, Project, Shot } from '../records.ts';
import {
  applyAddShots, applyDeleteShots, applyPruneEmptyActs, applyReorderShots, findLayer, makeShot, pickCutEntries,
} from './index.ts';

/**
 * The id is the code with `id-` in front, so a case can name the same shot either way.
 * `insertAfter` holds an id, not a code, and is empty for a shot that hangs on no other.
 */
const shot = (code: string, insertAfter = ''): Shot => ({ id: `id-${code}`, code, insertAfter }) as Shot;
/**
 * Letters come from 'ABC', so an act built here can have three layers at most. `act('X')` has no
 * layer at all, while `act('X', [])` has one empty layer; several tests depend on that difference.
 */
const act = (title: string, ...layers: Shot[][]): Act => ({
  id: `id-${title}`, title, subtitle: '', collapsed: false,
  layers: layers.map((shots, li) => ({ id: `${title}${li}`, lt: 'ABC'[li]!, title: `LAYER ${'ABC'[li]!}`, name: '', note: '', shots })),
});
const film = (...acts: Act[]): Project => ({ acts }) as Project;
/**
 * Reads 'S01 S02 / I1 / J1 | S03' in the notation of `codes`: five shots, three of them on the
 * main lines. I1 hangs on S01, J1 on nothing.
 */
const twoActs = (): Project =>
  film(act('Opening', [shot('S01'), shot('S02')], [shot('I1', 'id-S01')], [shot('J1')]), act('End', [shot('S03')]));
/**
 * Spaces part shots, ' / ' parts layers and ' | ' parts acts. An emptied layer keeps its
 * separators, as in 'S02 /  / J1 | S03'.
 */
const codes = (project: Project): string =>
  project.acts.map(({ layers }) => layers.map(({ shots }) => shots.map(({ code }) => code).join(' ')).join(' / ')).join(' | ');
/**
 * Each call starts a counter of its own, so the first shot added in a case is always `new1`.
 */
const ids = (): (() => string) => {
  let n = 0;
  return () => `new${++n}`;
};

test('shots go behind the one named, or to the end of the layer named', () => {
  const cases: [object, string, string][] = [
    [{ shots: ['S05'], after: 's01' }, 'S01 S05 S02 / I1 / J1 | S03', ''],
    [{ shots: ['S05', { code: 's02' }] }, 'S01 S02 S05 s02_2 / I1 / J1 | S03', ''],
    [{ shots: ['N'], after: 'S02', layer: 'b' }, 'S01 S02 / I1 N / J1 | S03', 'id-S02'],
    [{ shots: ['N'], after: 'I1' }, 'S01 S02 / I1 N / J1 | S03', 'id-S01'],
    [{ shots: ['N'], after: 'I1', layer: 3 }, 'S01 S02 / I1 / J1 N | S03', 'id-S01'],
    [{ shots: ['N'], act: 'END' }, 'S01 S02 / I1 / J1 | S03 N', ''],
  ];
  // A code already taken gets a suffix, and case doesn't count: 's02' next to S02 becomes 's02_2'.
  // A shot put after an insert takes over that insert's anchor, so following I1 gives 'id-S01',
  // even when `layer` sends the shot elsewhere.
  for (const [request, expected, insertAfter] of cases) {
    const project = twoActs();
    const result = applyAddShots(project, request, ids());
    assert.ok(result.ok, JSON.stringify(request));
    assert.equal(codes(project), expected);
    const added = project.acts.flatMap(({ layers }) => layers.flatMap(({ shots }) => shots)).find(({ id }) => id === 'new1');
    assert.equal(added?.insertAfter, insertAfter);
    // Holds even where `after` names a shot of another layer in the same act: it then serves as
    // the anchor instead of the position.
    assert.equal(result.anchorIgnored, undefined);
  }
});

test('an add says what it made of the request', () => {
  // S02 is in the first act but the request names the second, so it can't serve as an anchor. The
  // shot goes behind S03, and `at` counts from 0.
  assert.deepEqual(applyAddShots(twoActs(), { count: 1, act: 2, after: 'S02' }, ids()), {
    ok: true,
    added: [{ id: 'new1', code: 'NEW SHOT', duration: 3 }],
    act: 'End',
    layer: 'LAYER A',
    at: 1,
    anchorIgnored: 'S02',
    note: 'Placed at the end of LAYER A — "S02" is not in that layer, so it could not be used as the position.',
  });
  const empty = film();
  // A `count` over the limit is cut down to 200, whereas a list of 201 shots is refused in the
  // refusal table below. With no act to put them in, an act is made first and `created` names it.
  const first = applyAddShots(empty, { count: 500 }, ids());
  assert.ok(first.ok);
  assert.deepEqual([first.created, first.act, first.added.length, first.added.at(-1)?.code], ['act', 'STORYBOARD', 200, 'NEW SHOT_200']);
  const bare = film(act('Bare'));
  // The count may arrive as text. Here the act exists and only its layer is made.
  const made = applyAddShots(bare, { count: '2' }, ids());
  assert.ok(made.ok && made.created === 'layer');
  assert.equal(codes(bare), 'NEW SHOT NEW SHOT_2');
});

test('a new shot is clean, whatever the model wrote', () => {
  // Positive lengths are held between 1/24 and 600. Zero, negative and unreadable ones get the
  // default 3, not the lower limit.
  const durations: [unknown, number][] = [[5000, 600], [0.01, 1 / 24], [0, 3], [-1, 3], ['long', 3], ['4.5', 4.5]];
  for (const [duration, expected] of durations) {
    const { shot: made } = makeShot({ duration }, ids());
    assert.equal(made?.duration, expected);
  }
  // A path that climbs, names a drive or has an empty segment doesn't refuse the shot; it is made
  // without a picture and marked 'missing'.
  for (const src of ['../imports/x.png', 'imports/../x.png', 'C:/x.png', 'imports//x.png']) {
    const { shot: made } = makeShot({ src }, ids());
    assert.deepEqual([made?.src, made?.status], ['', 'missing'], src);
  }
  const { shot: imported } = makeShot({
    src: 'imports\\x.png', references: ['imports/x.png', 'refs/y.png'],
    refNotes: { 'imports/x.png': ' a sketch ', 'refs/y.png': 'no' }, characters: ['c1', ''], compositionLock: 'yes',
  }, ids());
  // The backslash in `src` has become a slash. 'refs/y.png' is dropped from the references and its
  // note goes with it, the other note is trimmed, and the blank character is left out.
  assert.deepEqual(
    [imported?.src, imported?.status, imported?.model, imported?.references, imported?.refNotes, imported?.characters, imported?.castLocked],
    ['imports/x.png', 'wip', 'IMPORT', ['imports/x.png'], { 'imports/x.png': 'a sketch' }, ['c1'], true],
  );
  // `in` is stricter than comparing with undefined: the key itself must be absent.
  assert.ok(!('compositionLock' in imported!));
});

test('a layer is found by letter only as far as there are layers', () => {
  const named = act('One', [], []);
  named.layers[0]!.title = 'C';
  // 'b' is the letter of the second layer. 'c' would be the third, which this act lacks, so the
  // search goes on to the titles and finds the first layer, titled C.
  assert.equal(findLayer(named, 'b')?.li, 1);
  assert.equal(findLayer(named, 'c')?.li, 0);
  assert.equal(findLayer(named, 'D'), undefined);
});

test('a request that cannot be done as asked is refused and leaves the film alone', () => {
  const add = (request: object) => (project: Project) => applyAddShots(project, request, ids());
  const remove = (request: object) => (project: Project) => applyDeleteShots(project, request);
  const order = (request: object) => (project: Project) => applyReorderShots(project, request);
  const cases: [(project: Project) => { error?: string }, RegExp][] = [
    [add({ count: 0.5 }), /^Nothing to add/],
    [add({ shots: Array.from({ length: 201 }, () => 'X') }), /^That is more than 200/],
    [add({ count: 1, after: 'S9' }), /^No shot "S9" — call list_shots/],
    [add({ count: 1, after: 0 }), /^No shot "0"/],
    [add({ count: 1, act: 3 }), /^No act "3" — this film has 2 act\(s\)\.$/],
    [add({ count: 1, layer: 'D' }), /^No layer "D" in that act\. It has: .+\. Leave `layer` out for the main line/],
    [add({ shots: [{ id: 'a b' }] }), /^Bad shot id "a b"/],
    [add({ shots: ['ok', { id: 'id-S03' }] }), /"id-S03" already exists/],
    [remove({ shots: [' '] }), /^Which shots\?/],
    [remove({ shots: ['X', 'Y'] }), /^None of those shots exist: X, Y\./],
    [remove({ shots: ['S01', 'S02', 'S03'] }), /every shot of the main line \(3 of 5\)/],
    [remove({ shots: ['S01', 'S02', 'S03', 'I1', 'J1'] }), /every shot in the film \(5\)/],
    [order({ shot: 'S9', after: 'S01' }), /^No shot "S9"/],
    [order({ shot: 'S01' }), /^Where to\?/],
    [order({ shot: 'S01', before: 'S9' }), /^No shot "S9" to move it before\.$/],
    [order({ shot: 'S01', after: 'id-S01' }), /relative to itself/],
    [order({ shot: 'S01', after: 'I1' }), /on different layers/],
    [order({ shot: 'S01', after: 'S03' }), /in different acts/],
    [order({}), /^Nothing to reorder/],
    [order({ order: ['S01', 'S03', 'I1'] }), /^Not in that layer: S03, I1\./],
  ];
  // An accepted request has no `error`, so the empty string fails the match. Comparing with a new
  // film proves that a request is refused whole: 'ok' is a usable shot, but it isn't added when
  // the one after it has an id already in use.
  for (const [apply, expected] of cases) {
    const project = twoActs();
    assert.match(apply(project).error ?? '', expected);
    assert.deepEqual(project, twoActs());
  }
  assert.equal(applyPruneEmptyActs(null).ok, undefined);
});

test('a delete removes the shots it found and no other', () => {
  const project = twoActs();
  // 's01' and 'id-S01' mean the same shot, which is deleted and reported once.
  assert.deepEqual(applyDeleteShots(project, { shots: ['s01', 'id-S01', 'X', 'I1'] }), {
    ok: true, deleted: [{ id: 'id-S01', code: 'S01' }, { id: 'id-I1', code: 'I1' }], missing: ['X'], remaining: 3,
  });
  assert.equal(codes(project), 'S02 /  / J1 | S03');

  const copies = film(act('One', [shot('A'), { ...shot('a'), id: 'copy' }, shot('B')]));
  // B is clear and A is not, since 'A' and 'a' count as one name. B must survive too, which the
  // board two lines on confirms; the ids in the message let the caller say which one.
  assert.match(String(applyDeleteShots(copies, { shots: ['B', 'A'] }).error), /^Several shots are called A, so nothing was done\..*: id-A, copy\.$/);
  assert.ok(applyDeleteShots(copies, { shots: ['copy'] }).ok);
  assert.equal(codes(copies), 'A B');

  const sharing = film(act('One', [shot('A'), { ...shot('B'), id: 'id-A' }]));
  // Both shots have the id 'id-A', so a delete that went by id would take A as well.
  assert.ok(applyDeleteShots(sharing, { shots: ['B'] }).ok);
  assert.equal(codes(sharing), 'A', 'an old file may hold two shots with one id');

  assert.ok(applyDeleteShots(sharing, { shots: ['A'] }).ok, 'the last shot needs no confirmation');
  // The same three shots are refused without the flag in the refusal table.
  assert.ok(applyDeleteShots(twoActs(), { shots: ['S01', 'S02', 'S03'], confirmDeleteAll: true }).ok);
});

test('reordering stays within a layer and loses no shot', () => {
  const line = (): Project => film(act('One', ['A', 'B', 'C', 'D'].map((code) => shot(code))));
  const cases: [object, string, object][] = [
    [{ shot: 'A', after: 'B' }, 'B A C D', { moved: 'A', position: 2, of: 4 }],
    [{ shot: 'D', before: 'A', order: ['B'] }, 'D A B C', { moved: 'D', position: 1, of: 4 }],
    [{ order: ['d', 'B', 'D'] }, 'D B A C', { reordered: 2, trailing: 2 }],
  ];
  // `position` counts from 1. When a request has both `shot` and `order`, the single move wins. In
  // ['d', 'B', 'D'] the repeated D counts once, so two are reordered, and A and C trail in their
  // old order.
  for (const [request, expected, result] of cases) {
    const project = line();
    // The answer's `order` and the board are checked against the same text, so they can't drift
    // apart.
    assert.deepEqual(applyReorderShots(project, request), { ok: true, ...result, order: expected.split(' ') });
    assert.equal(codes(project), expected);
  }
});

test('empty acts go, unless that would leave no act', () => {
  const project = film(act('', []), act('Full', [], [shot('I')]), act('Gone'));
  // An act is empty when none of its layers holds a shot: 'Full' stays for its one insert, though
  // its main line has none.
  assert.deepEqual(applyPruneEmptyActs(project), { ok: true, removed: ['(untitled)', 'Gone'], remaining: 1 });
  assert.match(JSON.stringify(applyPruneEmptyActs(project)), /There is no empty act/);
  const empty = film(act('One', []), act('Two'));
  assert.match(JSON.stringify(applyPruneEmptyActs(empty)), /All acts are empty/);
  assert.equal(empty.acts.length, 2);
});

test('a cut holds what was asked for, in film order, and never more', () => {
  // The film as an export walks it: S03, the only shot of the second act, has no picture yet.
  const project = film(...twoActs().acts, act('Act 2', [shot('S04')]));
  project.acts[2]!.layers.push({ id: 'bg', lt: 'B', title: 'BG', name: 'BACKGROUNDS', note: '', shots: [shot('BG 01')] });
  // S03 is left out of the entries, but its act stays in `project.acts`. Act numbers therefore
  // still count it, and S04 belongs to act 3.
  const entries = filmOrder(project.acts, { keep: ({ code }) => code !== 'S03' });
  const cases: [object, string[], string, string, string[]?][] = [
    [{}, [], 'S01 I1 S02 J1 S04', 'the whole film'],
    [{ shots: ['S02', 'ID-s01', 'S03'], scope: 'all' }, [], 'S01 S02', 'shots (2)', ['S03']],
    [{ scope: 'SELECTION', act: 3 }, ['id-I1', 'id-S03'], 'I1', 'the 1 selected shot(s)'],
    [{ act: 'opening' }, [], 'S01 I1 S02 J1', 'Opening'],
    [{ act: 3 }, [], 'S04', 'Act 2'],
    // The second act was deleted once.
    [{ act: 'ACT 2' }, [], 'S04', 'Act 2'],
    [{ act: 'Akt 1' }, [], 'S01 I1 S02 J1', 'Opening'],
    [{ shots: ['BG 01'] }, [], 'BG 01', 'shots (1)', []],
  ];
  // `missing` is undefined unless shots were named, and an empty list when all of them were found.
  // The 'SELECTION' case also names act 3 yet yields I1 from the first act, because the scope
  // outranks it.
  for (const [request, selection, expected, scope, missing] of cases) {
    const pick = pickCutEntries(entries, request, selection, project.acts);
    assert.ok(pick.error === undefined, pick.error);
    assert.deepEqual([pick.entries.map((entry) => entry.shot.code).join(' '), pick.scope, pick.missing], [expected, scope, missing]);
  }
  const refusals: [object, string[], RegExp][] = [
    [{ shots: ['S03'] }, [], /^None of those shots are in the film: S03\.$/],
    [{ scope: 'everything' }, ['id-S01'], /^Unknown scope "everything"/],
    [{ scope: 'selected' }, [], /^Nothing is selected/],
    [{ scope: 'selected' }, ['id-S03'], /no picture or clip yet/],
    [{ act: 2 }, [], /^Act 2 has no shot with a picture or clip yet\.$/],
    [{ act: 5 }, [], /^No act 5 in this film — it has 3\.$/],
    [{ act: 'Middle' }, [], /^No act "Middle" in this film\.$/],
  ];
  // The number 2 means the second act, whose only shot has no entry, while 'ACT 2' above found the
  // third act by its title.
  for (const [request, selection, expected] of refusals) {
    assert.match(pickCutEntries(entries, request, selection, project.acts).error ?? '', expected);
  }
  assert.equal(pickCutEntries([], {}, [], []).error, 'No shots to cut.');
});
