import { readFile } from 'node:fs/promises';
import { extensionOf } from '../core/fileNames.ts';
import { mediaFile } from '../files/mediaFile.ts';
import { smallJpeg } from '../files/smallJpeg.ts';
import { ZEMRO_MIME } from '../core/mediaTypes.ts';

/** A picture as it goes to a service: upright, small enough to travel, as a data URL. */
export async function imageToBase64DataUrl(path: string, { maxDim = 1024, quality = 82 } = {}): Promise<string> {
  // The path comes from a film's file: nothing but a picture may leave the machine this way.
  if (!(await mediaFile('', path, 'picture'))) throw new Error(`Reference is not a supported image file: ${path}`);
  try {
    return `data:image/jpeg;base64,${(await smallJpeg(path, maxDim, quality)).toString('base64')}`;
  } catch {
    // A service may know kinds that the picture library can't read.
    const type = ZEMRO_MIME[extensionOf(path).slice(1)] ?? 'image/jpeg';
    return `data:${type};base64,${(await readFile(path)).toString('base64')}`;
  }
}
