import { readFile } from 'node:fs/promises';
import { extensionOf } from '../core/fileNames.ts';
import { smallJpeg } from '../files/smallJpeg.ts';
import { ZEMRO_MIME } from '../shell/assets.ts';

/** Kinds of pictures that a service may know though the picture library can't read them. */
const PICTURE = /^image\/(?!svg|ktx2)/;

/** A picture as it goes to a service: upright, small enough to travel, as a data URL. */
export async function imageToBase64DataUrl(path: string, { maxDim = 1024, quality = 82 } = {}): Promise<string> {
  try {
    return `data:image/jpeg;base64,${(await smallJpeg(path, maxDim, quality)).toString('base64')}`;
  } catch (error) {
    const type = ZEMRO_MIME[extensionOf(path).slice(1)] ?? '';
    // The path comes from a film's file: nothing but a picture may leave the machine this way.
    if (!PICTURE.test(type)) throw new Error(`Reference is not a supported image file: ${path}`, { cause: error });
    return `data:${type};base64,${(await readFile(path)).toString('base64')}`;
  }
}
