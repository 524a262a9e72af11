import { clampNumber, nonEmptyTexts, readNumber } from '../core/values.ts';
import { smallJpeg } from '../files/smallJpeg.ts';
import type { PdfImageOptions } from './types.ts';

const bounded = (value: unknown, low: number, high: number, usual: number): number =>
  clampNumber(readNumber(value) || usual, low, high, usual);

/**
 * A still as a small JPEG data URL: full-size masters would make a storyboard PDF of a long film
 * grow past a gigabyte. Nothing when there is no picture that can be read.
 */
export async function compressImageForPdf(path: string, { maxDim, quality }: PdfImageOptions = {}): Promise<string | null> {
  try {
    const bytes = await smallJpeg(path, bounded(maxDim, 256, 4096, 1280), Math.round(bounded(quality, 40, 95, 80)), false);
    return `data:image/jpeg;base64,${bytes.toString('base64')}`;
  } catch {
    return null;
  }
}

/** The same for many stills, by the path each was asked for. `resolveAbs` decides what may be read. */
export async function compressImagesForPdf(
  paths: unknown,
  { resolveAbs, ...options }: PdfImageOptions & { resolveAbs: (path: string) => string | null | Promise<string | null> },
): Promise<Record<string, string>> {
  const prepared = await Promise.all(
    [...new Set(nonEmptyTexts(paths))].map(async (path) => {
      const file = await resolveAbs(path);
      return [path, file && (await compressImageForPdf(file, options))] as const;
    }),
  );
  return Object.fromEntries(prepared.filter((entry): entry is [string, string] => Boolean(entry[1])));
}
