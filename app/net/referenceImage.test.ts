/*
 * Writes pictures and impostors into a temporary folder and checks what imageToBase64DataUrl makes
 * of them. A picture that can be drawn comes back as a small JPEG; a HEIC or bitmap passes
 * unchanged if its structure adds up to its length. What only looks like a picture must be
 * refused, with its path in the message.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { imageToBase64DataUrl } from './referenceImage.ts';

test('references travel small and upright, and nothing but pictures leaves the machine', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-reference-'));
  t.after(() => rm(folder, { recursive: true }));
  const picture = sharp({ create: { width: 1600, height: 800, channels: 3, background: '#804020' } });
  const lying = join(folder, 'lying.jpg');
  await picture.jpeg().withMetadata({ orientation: 6 }).toFile(lying);
  const [head, payload] = (await imageToBase64DataUrl(lying)).split(',');
  assert.equal(head, 'data:image/jpeg;base64');
  const { width, height } = await sharp(Buffer.from(payload!, 'base64')).metadata();
  // Orientation 6 is a quarter turn, so 1600 × 800 is seen as 800 × 1600, and a longest side of
  // 1024 leaves 512 × 1024.
  assert.deepEqual([width, height], [512, 1024]);

  // In latin1 each character becomes one byte, so the lengths written into the samples hold, and
  // btoa gives the same bytes.
  const file = async (name: string, content: string): Promise<string> => {
    await writeFile(join(folder, name), content, 'latin1');
    return join(folder, name);
  };
  // The picture library draws neither of them.
  const photo = '\0\0\0\x0cftypheic\0\0\0\x09meta.\0\0\0\x0bmdat...';
  // The length field says 0x1e = 30: 2 + 4 + 24 bytes.
  const bitmap = `BM\x1e\0\0\0${'.'.repeat(24)}`;
  assert.equal(await imageToBase64DataUrl(await file('photo.HEIC', photo)), `data:image/heic;base64,${btoa(photo)}`);
  assert.equal(await imageToBase64DataUrl(await file('drawn.bmp', bitmap)), `data:image/bmp;base64,${btoa(bitmap)}`);
  // The boxes of the photo end at 12 + 9 + 11 = 32 bytes, so six more bytes give 'more.heic' away.
  // The false bitmap is long enough, but the text after BM does not read as its length.
  const others = { 'notes.txt': photo, 'key.heic': 'secret', 'more.heic': `${photo}secret`, 'begun.png': '\x89PNG\r\n\x1a\nsecret', 'begun.bmp': 'BM: secret, and more of it, and more' };
  for (const [name, content] of Object.entries(others)) {
    const path = await file(name, content);
    await assert.rejects(imageToBase64DataUrl(path), { message: `Reference is not a supported image file: ${path}` });
  }
});
