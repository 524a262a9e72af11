/*
 * Shrinks one picture over and over and checks that the memory of the process does not grow with
 * each round.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { smallJpeg } from './smallJpeg.ts';

test('pictures of a few bytes that unfold to many leave the memory once they are small', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-pictures-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  const path = join(folder, 'one.gif');
  // 5000 × 5000 is 25 million points, below the 64 million from which pictures wait for one
  // another, so this takes the ordinary way.
  await writeFile(path, await sharp({ create: { width: 5000, height: 5000, channels: 3, background: 'red' } }).gif().toBuffer());
  // The first round loads the library and fills its caches, which must not count as growth.
  await smallJpeg(path, 100, 80);
  const before = process.memoryUsage().rss;
  for (let times = 0; times < 6; times++) await smallJpeg(path, 100, 80);
  // Decoded at three bytes a point the picture takes 75 MB, so six that stayed would add about 450
  // MB and go over the limit.
  assert.ok(process.memoryUsage().rss - before < 200e6);
});
