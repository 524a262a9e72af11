/*
 * Checks the exact text of `collectSummary` for an empty copy, a small one, and one in which every
 * count is above zero.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { collectSummary } from './collectSummary.ts';

test('the summary of a copy names what came along and what did not', () => {
  // `skippedOld` is left out here, so the first two cases also cover its default.
  const nothing = {
    filesCopied: 0, absoluteFixed: 0, imagesCopied: 0, videosCopied: 0, audioCopied: 0, storyVideos: 0, missing: [],
  };
  const missing = [{ shot: 'S01', field: 'src', path: 'a.jpg', reason: 'file missing in the project folder' }];
  // The last case fixes the order of the parts, and that `storyVideos` is told apart from
  // `videosCopied`.
  const cases = [
    [nothing, '✓ COLLECTED — 0 files — 0 images'],
    [{ ...nothing, filesCopied: 3, imagesCopied: 1, videosCopied: 1 }, '✓ COLLECTED — 3 files — 1 image · 1 video'],
    [
      { ...nothing, filesCopied: 9, imagesCopied: 2, videosCopied: 2, audioCopied: 3, storyVideos: 2, absoluteFixed: 1, skippedOld: 4, missing },
      '✓ COLLECTED — 9 files — 2 images · 2 videos · 3 audio · 🎬 2 clip(s) → “Storyboard Videos” (in order) · ' +
        '1 external file(s) pulled in · 4 old version(s) skipped · ⚠ 1 not found',
    ],
  ] as const;
  for (const [stats, text] of cases) assert.equal(collectSummary({ ...stats, missing: [...stats.missing] }), text);
});
