/*
 * Runs the numbering helpers on small hand-made boards and compares the outcome with lists written
 * out in full. Most helpers change the shots, acts or layers they are given, so those tests call
 * first and then read the same objects back. anchorLabels returns a map instead, which is asked
 * name by name.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BoardAct, BoardShot } from '../state.ts';
import { anchorLabels, reletterLayers, renumberActTitles, renumberLayer } from './numbering.ts';

const shot = (values: Partial<BoardShot>): BoardShot => ({ type: 'main', ...values }) as BoardShot;

test('only main shots are counted', () => {
  const shots = ['glitch', 'main', 'main', 'flash', 'main', 'helmetcam', 'dream', ...Array<string>(97).fill('main')]
    .map((type) => shot({ type }));
  renumberLayer(shots);
  assert.deepEqual(shots.slice(0, 7).map(({ num }) => num), ['GL', '01', '02', 'FL', '03', 'HC', '??']);
  // Three main shots at the front and 97 behind make 100; padding to two digits doesn't shorten a
  // longer number.
  assert.equal(shots.at(-1)!.num, '100');
});

test('titles that count the acts follow their order, others stay', () => {
  const acts = ['act 2 — Below', ' ACT  12', 'ACT ONE', 'Factory 4', 'Prologue'].map((title) => ({ title }) as BoardAct);
  renumberActTitles(acts);
  assert.deepEqual(acts.map(({ title }) => title), ['ACT 1 — Below', 'ACT 2', 'ACT ONE', 'Factory 4', 'Prologue']);
});

test('layers are lettered by their place, except where somebody chose otherwise', () => {
  // The place in the list decides: K, b and FX aren't single capitals from A to H or short
  // numbers, so they stay. The ninth layer is past H and gets 9.
  const cases: [lt: string | undefined, title: string | undefined, then: string][] = [
    ['C', 'LAYER C', 'A LAYER A'],
    ['K', 'layer k', 'K LAYER K'],
    ['A', 'Voices', 'C Voices'],
    ['b', 'LAYER B', 'b LAYER b'],
    [undefined, undefined, 'E LAYER E'],
    ['3', 'LAYER 3', 'F LAYER F'],
    ['FX', 'LAYER FXX', 'FX LAYER FXX'],
    ['A', 'LAYER A', 'H LAYER H'],
    ['H', 'LAYER H', '9 LAYER 9'],
  ];
  const act = { layers: cases.map(([lt, title]) => ({ lt, title })) } as BoardAct;
  reletterLayers(act);
  assert.deepEqual(act.layers.map(({ lt, title }) => `${lt} ${title}`), cases.map(([, , then]) => then));
});

test('an insert names the main shot it plays after, by id before code', () => {
  const act = (...layers: Partial<BoardShot>[][]) => ({ layers: layers.map((shots) => ({ shots })) }) as BoardAct;
  // The name b is the first shot's code and the second one's id; the id wins and gives S02.
  const labels = anchorLabels([
    act([{ id: 'a', code: 'b' }, { id: 'b', code: 'S02' }], [{ id: 'insert', code: 'S02A' }]),
    act([{ id: 'c', code: 'S02' }, { id: 'd', code: '' }]),
    act(),
  ]);
  const cases = [['a', 'b'], ['b', 'S02'], ['S02', 'S02'], ['d', 'SHOT'], ['insert', undefined], ['', undefined]] as const;
  for (const [anchor, label] of cases) assert.equal(labels.get(anchor), label, anchor);
});
