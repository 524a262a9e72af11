import type { Sharp } from 'sharp';
import { readRegular } from './regularFile.ts';

/**
 * What the picture library is handed, by its first bytes: it would draw SVG too, of which a few lines, under any name,
 * take all memory or hold up all work on files.
 */
const READABLE = /^(\xff\xd8\xff|\x89PNG|RIFF.{4}WEBP|GIF8|.{4}ftyp(avi[fs]|mif1)|II[*+]\0|MM\0[*+])/s;

/** As many points as the largest picture that is taken in has. */
const MOST_POINTS = 16_384 ** 2;

/** A picture turned upright. The library is loaded with the first one, so that the studio's start does not wait for it. */
export async function openPictureBytes(bytes: Buffer, name: string): Promise<Sharp> {
  if (!READABLE.test(bytes.toString('latin1', 0, 16))) throw new Error(`This picture can’t be read: ${name}`);
  const { default: sharp } = await import('sharp');
  // It would keep the last hundred pictures it has unfolded, a gigabyte each at worst, and nobody asks for them again.
  sharp.cache(false);
  return sharp(bytes, { limitInputPixels: MOST_POINTS }).autoOrient();
}

// Given a path the library keeps the file open for a while, which on Windows forbids replacing it.
export const openPicture = async (path: string): Promise<Sharp> => openPictureBytes(await readRegular(path), path);

/** Lays a picture on white: transparent paper would come out as black as the lines that are drawn on it. */
export const onPaper = (picture: Sharp): Sharp => picture.flatten({ background: '#ffffff' });

/** Whether any of its points lets through what lies below. Many pictures have room for that and don't use it. */
export async function isSeeThrough(path: string): Promise<boolean> {
  const picture = await openPicture(path);
  return Boolean((await picture.metadata()).hasAlpha) && !(await picture.stats()).isOpaque;
}

/** Width by height as a picture is seen; nothing of one that can't be read. */
export async function pictureSize(path: string): Promise<string> {
  const { autoOrient } = await openPicture(path).then((picture) => picture.metadata()).catch(() => ({ autoOrient: undefined }));
  return autoOrient ? `${autoOrient.width}x${autoOrient.height}` : '';
}
