import { availableParallelism } from 'node:os';
import { limited } from '../core/limited.ts';
import { onPaper, openPicture } from './picture.ts';

/** Whoever asks, only so many pictures are in memory: a decoded master takes a hundred megabytes and more. */
const inTurn = limited(Math.min(8, availableParallelism()));
/** A few bytes can unfold into a gigabyte: of such pictures, only one at a time. */
const alone = limited(1);
const LARGE_POINTS = 64e6;

/**
 * A picture turned upright, fitted into a square without enlarging it, as a JPEG. Packed densely it is a tenth smaller
 * and takes four times as long.
 */
export const smallJpeg = (path: string, edge: number, quality: number, isDense = true): Promise<Buffer> =>
  inTurn(async () => {
    const picture = await openPicture(path);
    const { width, height } = await picture.metadata();
    const shrink = (): Promise<Buffer> =>
      onPaper(picture.resize({ width: edge, height: edge, fit: 'inside', withoutEnlargement: true }))
        .jpeg({ quality, mozjpeg: isDense })
        .toBuffer();
    return width * height > LARGE_POINTS ? alone(shrink) : shrink();
  });
