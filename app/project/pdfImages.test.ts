/*
 * Draws real pictures with sharp in a temporary folder and measures what the PDF functions make of
 * them. One test follows a single still through size, orientation and transparency; the other
 * looks at which paths a batch asks for and which it returns.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import sharp, { type Sharp } from 'sharp';
import { compressImageForPdf, compressImagesForPdf } from './pdfImages.ts';

const folder = await mkdtemp(join(tmpdir(), 'pdf-images-'));
after(() => rm(folder, { recursive: true, force: true }));

/**
 * Black but fully transparent: if the alpha channel were merely dropped, the paper would come out
 * black.
 */
const still = (width: number, height: number): Sharp =>
  sharp({ create: { width, height, channels: 4, background: { r: 0, g: 0, b: 0, alpha: 0 } } });

const decoded = (url: string | null): Sharp => {
  assert.match(url ?? '', /^data:image\/jpeg;base64,/);
  return sharp(Buffer.from(url!.split(',')[1]!, 'base64'));
};

test('a still becomes an upright JPEG within its bounds', async () => {
  const wide = join(folder, 'wide.png');
  const small = join(folder, 'small.webp');
  const onItsSide = join(folder, 'side.jpg');
  await still(5000, 2500).png().toFile(wide);
  await still(640, 480).webp().toFile(small);
  // Orientation 6 means a quarter turn, so the stored 2000 × 1000 is shown as 1000 × 2000.
  await still(2000, 1000).withMetadata({ orientation: 6 }).jpeg().toFile(onItsSide);
  // The longer side is held between 256 and 4096, so 10000 becomes 4096 and 100 becomes 256. A 0
  // counts as not given and means 1280, to which the small still is not enlarged. Text is read as
  // a number.
  const cases: [string, object, [number, number]][] = [
    [wide, {}, [1280, 640]],
    [wide, { maxDim: 10000 }, [4096, 2048]],
    [wide, { maxDim: 100 }, [256, 128]],
    [small, { maxDim: 0 }, [640, 480]],
    [onItsSide, { maxDim: '1000' }, [500, 1000]],
  ];
  for (const [path, options, size] of cases) {
    const { format, width, height } = await decoded(await compressImageForPdf(path, options)).metadata();
    assert.deepEqual([format, width, height], ['jpeg', ...size]);
  }
  const { channels } = await decoded(await compressImageForPdf(small)).stats();
  // JPEG is lossy, so white is allowed to be a little below 255.
  assert.ok(channels.every(({ min }) => min > 250), 'transparent paper is white');
});

test('a batch holds every picture it could read and may read, once', async () => {
  const good = join(folder, 'good.png');
  await still(300, 200).png().toFile(good);
  await writeFile(join(folder, 'broken.png'), 'no picture');
  const asked: string[] = [];
  const resolveAbs = (path: string): string | null => {
    asked.push(path);
    return path.startsWith('..') ? null : join(folder, path);
  };
  // Seven entries lead to four questions: the empty text, the number and the repeated path are
  // dropped before `resolveAbs` is asked.
  const images = await compressImagesForPdf(['good.png', '', 'gone.png', 'broken.png', '../x.png', 'good.png', 7], { resolveAbs });
  assert.deepEqual(Object.keys(images), ['good.png']);
  assert.deepEqual(asked, ['good.png', 'gone.png', 'broken.png', '../x.png']);
});
