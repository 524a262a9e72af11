import { readFile } from 'node:fs/promises';

/**
 * A picture turned upright, fitted into a square without enlarging it, as a JPEG. The picture library
 * is loaded with the first one, so that the studio's start does not wait for it.
 */
export async function smallJpeg(path: string, edge: number, quality: number): Promise<Buffer> {
  const { default: sharp } = await import('sharp');
  // Given a path the library keeps the file open for a while, which on Windows forbids replacing it.
  return sharp(await readFile(path))
    .autoOrient()
    .resize({ width: edge, height: edge, fit: 'inside', withoutEnlargement: true })
    // A drawing's transparent paper would come out as black as its lines.
    .flatten({ background: '#ffffff' })
    .jpeg({ quality, mozjpeg: true })
    .toBuffer();
}
