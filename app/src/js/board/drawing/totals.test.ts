/*
 * Gives computeTotals boards of a single layer and compares the finished footer label.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BoardProject } from '../state.ts';
import { computeTotals } from './totals.ts';

test('the footer counts the shots and their length', () => {
  // A shot without a length still adds seconds: 60 + 62.4 is 122.4, yet the label says 2:05.
  const cases = [
    [[], '0 SHOTS · 0s'],
    [[44.6], '1 SHOTS · 45s'],
    [[59.6], '1 SHOTS · 60s'],
    [[60, 59.6], '2 SHOTS · 2:00 min'],
    [[60, 62.4, undefined], '3 SHOTS · 2:05 min'],
  ] as const;
  for (const [durations, label] of cases) {
    const acts = [{ layers: [{ shots: durations.map((duration) => ({ duration })) }] }] as unknown as BoardProject['acts'];
    assert.equal(computeTotals({ acts }).label, label);
  }
});
