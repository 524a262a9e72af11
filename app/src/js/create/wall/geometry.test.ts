/*
 * Checks the measures of the wall against fixed numbers for several card sizes and crops.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SB_ASPECTS, SB_SIZES, sbGeom } from './geometry.ts';

test('there are as many columns as keep the pictures low enough', () => {
  // First case: 3 columns make pictures 328 high, above 300; 4 make them 243. The row is 243 + 35
  // + 55 = 333, with inserts 409.
  const cases: [size: number, aspect: string, measures: number[]][] = [
    [0, '169', [4, 433, 243, 333, 409]],
    [1, '169', [6, 283, 159, 237, 297]],
    [2, '169', [9, 189, 107, 169, 223]],
    [0, '239', [3, 583, 244, 334, 410]],
    [0, '916', [10, 162, 289, 379, 455]],
    [2, '916', [24, 65, 115, 177, 231]],
  ];
  for (const [size, aspect, measures] of cases) {
    const { cols, w, img, rowh, rowhIns } = sbGeom(SB_SIZES[size]!, SB_ASPECTS.find(({ key }) => key === aspect)!.ratio);
    assert.deepEqual([cols, w, img, rowh, rowhIns], measures, `${size} ${aspect}`);
  }
});
