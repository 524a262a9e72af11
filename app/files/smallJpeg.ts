import { readFile } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { limited } from '../core/limited.ts';

/** Whoever asks, only so many pictures are in memory: a decoded master takes a hundred megabytes and more. */
const inTurn = limited(Math.min(8, availableParallelism()));

/**
 * A picture turned upright, fitted into a square without enlarging it, as a JPEG. Packed densely it is a tenth smaller
 * and takes four times as long. The picture library is loaded with the first one, so that the studio's start does not
 * wait for it.
 */
export const smallJpeg = (path: string, edge: number, quality: number, isDense = true): Promise<Buffer> =>
  inTurn(async () => {
    const { default: sharp } = await import('sharp');
    // Given a path the library keeps the file open for a while, which on Windows forbids replacing it.
    return sharp(await readFile(path))
      .autoOrient()
      .resize({ width: edge, height: edge, fit: 'inside', withoutEnlargement: true })
      // A drawing's transparent paper would come out as black as its lines.
      .flatten({ background: '#ffffff' })
      .jpeg({ quality, mozjpeg: isDense })
      .toBuffer();
  });
