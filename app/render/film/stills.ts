import { writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { onPaper, openPicture } from '../../files/picture.ts';

type Size = { width?: number; height?: number; transparent?: boolean };
type Points = { data: Buffer; info: { width: number; height: number; channels: number } };

/** The points of a picture in plain colours, upright and in the size it is shown in; its own size without another. */
export async function readStill(path: string, { width, height, transparent = false }: Size = {}): Promise<Points> {
  try {
    const upright = (await openPicture(path)).resize({ width, height, fit: 'inside' }).toColourspace('srgb');
    const picture = transparent ? upright.ensureAlpha() : onPaper(upright);
    return await picture.raw({ depth: 'uchar' }).toBuffer({ resolveWithObject: true });
  } catch (cause) {
    throw new Error(`“${basename(path)}” can’t be read as a picture.`, { cause });
  }
}

/**
 * Writes a picture in the plainest form there is: FFmpeg would take the numbers in some names for a series, an
 * animation for a clip, and a picture's ending for its kind. Answers its size.
 */
export async function stageStill(path: string, to: string, size?: Size): Promise<{ width: number }> {
  const { data, info } = await readStill(path, size);
  const kind = info.channels === 4 ? 'RGB_ALPHA' : 'RGB';
  const header = `P7\nWIDTH ${info.width}\nHEIGHT ${info.height}\nDEPTH ${info.channels}\nMAXVAL 255\nTUPLTYPE ${kind}\nENDHDR\n`;
  await writeFile(to, Buffer.concat([Buffer.from(header), data]));
  return info;
}
