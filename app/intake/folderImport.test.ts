/*
 * Checks the planning of a folder import on bare names, without touching a disk: the order and
 * codes of the shots, what is left out, and the record a picture turns into.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { IMPORT_NOTE, planFromEntries, shotFromItem, type FolderImportPlan } from './folderImport.ts';

/**
 * Fails at once when the answer is the one for a folder without pictures, so the tests can read
 * the plan directly.
 */
const plan = (names: (string | { name?: string })[], limit?: unknown): FolderImportPlan => {
  const answer = planFromEntries(names, { limit });
  assert.ok('items' in answer);
  return answer;
};

test('pictures become shots in the order people count, with the code their name begins with', () => {
  // Each case pairs the names with the expected [file, code]. In the last, "12345" is too long for
  // a code, so its position, 2, is used; that is taken already, which makes it "2-2".
  const cases: [string[], [string, string][]][] = [
    [['10.png', '2.png', '1.PNG'], [['1.PNG', '1'], ['2.png', '2'], ['10.png', '10']]],
    [['a10.png', 'A2.png'], [['A2.png', 'A2'], ['a10.png', 'A10']]],
    [['3.png', '03.png'], [['03.png', '03'], ['3.png', '3']]],
    [['12.png', '12-alt.png', '12 b.png'], [['12 b.png', '12'], ['12-alt.png', '12-2'], ['12.png', '12-3']]],
    [['shot_03b.jpg', 'S07 Hafen.png'], [['S07 Hafen.png', 'S07'], ['shot_03b.jpg', '03B']]],
    [['01_intro.png', 'IMG_4411.jpg', 'Shot_03.png'], [['01_intro.png', '1'], ['IMG_4411.jpg', '2'], ['Shot_03.png', '3']]],
    [['2.png', 'a.png', '12345.png'], [['2.png', '2'], ['12345.png', '2-2'], ['a.png', '3']]],
  ];
  for (const [names, expected] of cases) {
    assert.deepEqual(plan(names).items.map(({ file, code }) => [file, code]), expected, names.join(' '));
  }
});

test('what an import leaves out is told', () => {
  const folder = Array.from({ length: 250 }, (_, index) => `${index}.png`);
  // What isn't a positive number falls back to 200, and 500 is cut to it. Fractions are cut off,
  // but 0.5 still takes one picture.
  for (const [limit, taken] of [[undefined, 200], [0, 200], [-1, 200], ['5', 200], [500, 200], [2.5, 2], [0.5, 1]]) {
    const { items, truncated, total } = plan(folder, limit);
    assert.deepEqual([items.length, truncated, total], [taken, 250 - Number(taken), 250], String(limit));
  }
  // Entries without a name vanish, while ".png" is told as skipped: it is all name and no
  // extension.
  assert.deepEqual(plan(['notes.txt', { name: 'a.tiff' }, {}, '', '.png']).skipped, ['notes.txt', '.png']);
  assert.deepEqual(planFromEntries(['notes.txt', 'clip.mp4']), {
    error: 'This folder holds no image that ZEMRO can read (.png .jpg .jpeg .webp .gif .avif .bmp .tif .tiff).',
    skipped: ['notes.txt', 'clip.mp4'],
  });
});

test('the picture is the image of its shot and the framing to keep', () => {
  assert.deepEqual(shotFromItem({ code: '', title: 't'.repeat(100) }, 'imports/1.png'), {
    code: 'SHOT', title: 't'.repeat(80), src: 'imports/1.png', references: ['imports/1.png'],
    refNotes: { 'imports/1.png': IMPORT_NOTE }, compositionLock: true, model: 'IMPORT', status: 'wip',
  });
});
