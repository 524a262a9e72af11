import { readFile } from 'node:fs/promises';
import { extensionOf } from '../core/fileNames.ts';
import { ZEMRO_MIME } from '../core/mediaTypes.ts';
import { mediaFile } from '../files/mediaFile.ts';
import { smallJpeg } from '../files/smallJpeg.ts';

/**
 * Whether a file is made like a photograph of a phone or like a bitmap, from its first byte to its last. Services know
 * both kinds, and the picture library can draw neither.
 */
function isUndrawnPicture(bytes: Buffer): boolean {
  if (bytes.toString('latin1', 0, 2) === 'BM') return bytes.length > 26 && bytes.readUInt32LE(2) === bytes.length;
  const boxes: string[] = [];
  let at = 0;
  while (at + 8 <= bytes.length) {
    boxes.push(bytes.toString('latin1', at + 4, at + 8));
    // A box without a length is the last one, and goes to the end.
    at += Math.max(8, bytes.readUInt32BE(at) || bytes.length - at);
  }
  return at === bytes.length && boxes[0] === 'ftyp' && boxes.includes('meta') && boxes.includes('mdat');
}

/**
 * A picture as it goes to a service: upright, small enough to travel, as a data URL. Its path comes from a film's file, so
 * nothing leaves the machine this way that only begins like a picture.
 */
export async function imageToBase64DataUrl(path: string, { maxDim = 1024, quality = 82 } = {}): Promise<string> {
  const refused = `Reference is not a supported image file: ${path}`;
  if (!(await mediaFile('', path, 'picture'))) throw new Error(refused);
  try {
    return `data:image/jpeg;base64,${(await smallJpeg(path, maxDim, quality)).toString('base64')}`;
  } catch (cause) {
    const bytes = await readFile(path);
    if (!isUndrawnPicture(bytes)) throw new Error(refused, { cause });
    const type = ZEMRO_MIME[extensionOf(path).slice(1)] ?? 'image/jpeg';
    return `data:${type};base64,${bytes.toString('base64')}`;
  }
}
