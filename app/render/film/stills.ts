import { readFile, writeFile } from 'node:fs/promises';

/**
 * Writes a picture in the plainest form there is, upright and in the size it is shown in: FFmpeg would take the
 * numbers in some names for a series, an animation for a clip, and a picture's ending for its kind.
 */
export async function stageStill(
  path: string,
  to: string,
  { width, height, transparent }: { width: number; height?: number; transparent: boolean },
): Promise<void> {
  const { default: sharp } = await import('sharp');
  const upright = sharp(await readFile(path)).autoOrient().resize({ width, height, fit: 'inside' }).toColourspace('srgb');
  const picture = transparent ? upright.ensureAlpha() : upright.flatten({ background: '#000000' });
  const { data, info } = await picture.raw({ depth: 'uchar' }).toBuffer({ resolveWithObject: true });
  const kind = transparent ? 'RGB_ALPHA' : 'RGB';
  const header = `P7\nWIDTH ${info.width}\nHEIGHT ${info.height}\nDEPTH ${info.channels}\nMAXVAL 255\nTUPLTYPE ${kind}\nENDHDR\n`;
  await writeFile(to, Buffer.concat([Buffer.from(header), data]));
}
