/*
 * Tests the planning of picture edits and mirrored copies, which works on plain records without
 * files or network. One shot with a still, a last frame and three versions serves the plans, next
 * to a copy of it without stills. Only the last test runs sharp, to show that the chosen method
 * really turns the pixels.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import sharp from 'sharp';
import type { Shot } from '../project/records.ts';
import {
  RAHMEN_VOR,
  flipZielName,
  mirrorMethodFor,
  planEdit,
  planFlip,
  wrapInstruction,
} from './imageEdit.ts';

const version = (path: string, ts: number) => ({ path, ts, kind: '', model: '' });
/**
 * The cast lets the shot carry only the fields these tests need. One version has an empty path.
 */
const shot = {
  src: 'ai-generated/new.jpg',
  srcLast: 'ai-generated/end.jpg',
  versions: [version('ai-generated/old.jpg', 1), version('', 2), version('ai-generated/new.jpg', 3)],
} as Partial<Shot> as Shot;
/**
 * The stills are gone but the versions remain, so an edit can still start from an older picture.
 */
const empty: Shot = { ...shot, src: '', srcLast: '' };

const errorOf = (answer: { ok: boolean; error?: string }): string => answer.error ?? '';

test('an edit names one change to a still the shot has', () => {
  assert.deepEqual(planEdit({ shot, instruction: ' make it night ' }), {
    ok: true,
    basis: shot.src,
    anweisung: `${RAHMEN_VOR}make it night`,
  });
  // Wrapping twice must put the frame before the text only once.
  assert.equal(wrapInstruction(wrapInstruction('make it night')), `${RAHMEN_VOR}make it night`);
  // 1200 characters is the longest instruction allowed, and 1201 is refused below. `baseImage`
  // stands in for the missing still.
  assert.ok(planEdit({ shot: empty, instruction: 'x'.repeat(1200), baseImage: 'ai-generated/old.jpg' }).ok);
  for (const [request, error] of [
    [{ shot: undefined, instruction: 'night' }, /^shot not found$/],
    [{ shot, instruction: ' no ' }, /^describe what to change/],
    [{ shot, instruction: 'x'.repeat(1201) }, /^that instruction is 1201 characters/],
    [{ shot: empty, instruction: 'night' }, /^this shot has no image yet/],
  ] as const) {
    assert.match(errorOf(planEdit(request)), error);
  }
});

test('a mirrored copy gets a name of its own that does not grow', () => {
  // Earlier flip endings are cut off before the new one is added. If the name would equal its
  // source, a 'b' follows, so the source is not overwritten. The ending is put in lower case, a
  // missing one becomes .jpg, and the dot in the folder `v1.2` does not count as one.
  const cases = {
    'ai-generated/s01_abc.jpg': 'ai-generated/s01_abc_flip_k1.jpg',
    'test_2_flip_x_flip_y_flip_z.png': 'test_2_flip_k1.png',
    'a_flip_k1.jpg': 'a_flip_k1b.jpg',
    'a.PNG': 'a_flip_k1.png',
    'v1.2/still': 'v1.2/still_flip_k1.jpg',
    '': '',
  };
  for (const [path, name] of Object.entries(cases)) assert.equal(flipZielName(path, 'k1'), name);
});

test('mirroring turns the still the way its axis says', async () => {
  // Axis and source are read without regard to case, and come back in their proper spelling.
  assert.deepEqual(planFlip({ shot, axis: 'Vertical', source: 'SRCLAST' }), {
    ok: true,
    axis: 'vertical',
    feld: 'srcLast',
    quelle: shot.srcLast,
  });
  // Left out, the axis is horizontal and the source is the first still.
  assert.deepEqual(planFlip({ shot }), { ok: true, axis: 'horizontal', feld: 'src', quelle: shot.src });
  for (const request of [{ shot, axis: 'left' }, { shot, source: 'video' }, { shot: empty }, { shot: undefined }]) {
    assert.ok(!planFlip(request).ok);
  }

  // Four grey pixels: 1 2 over 3 4.
  const pixels = Buffer.from([1, 2, 3, 4]);
  const mirrored = async (axis: string) => {
    const picture = sharp(pixels, { raw: { width: 2, height: 2, channels: 1 } });
    // Without the grey colour space, sharp could write three channels per pixel, and the four
    // numbers would not compare.
    return [...(await picture[mirrorMethodFor(axis)]().toColourspace('b-w').raw().toBuffer())];
  };
  // Horizontal swaps the columns, so 1 2 over 3 4 becomes 2 1 over 4 3; vertical swaps the rows.
  assert.deepEqual(await mirrored('horizontal'), [2, 1, 4, 3]);
  assert.deepEqual(await mirrored('Vertical'), [3, 4, 1, 2]);
});
