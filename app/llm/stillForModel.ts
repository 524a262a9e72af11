import { resolve } from 'node:path';
import type { Dict } from '../core/values.ts';
import { isFile } from '../files/exists.ts';
import { smallJpeg } from '../files/smallJpeg.ts';
import { hasExtension, IMAGE_EXTS } from '../core/mediaExtensions.ts';

const READABLE = [...IMAGE_EXTS, 'bmp'];

/** Where a still lies that a model can be shown; nothing without one. */
export async function findStill(folder: string | null, src: string): Promise<string | undefined> {
  if (!folder || !hasExtension(src, READABLE)) return undefined;
  const path = resolve(folder, src);
  return (await isFile(path)) ? path : undefined;
}

/** A still as a message holds it, small enough to cost little; nothing when it can't be read. */
export async function stillForModel(path: string, edge: number, quality: number): Promise<Dict | undefined> {
  const jpeg = await smallJpeg(path, edge, quality).catch(() => undefined);
  return jpeg && { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data: jpeg.toString('base64') } };
}
