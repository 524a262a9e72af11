import { createHash } from 'node:crypto';
import type { Stats } from 'node:fs';
import { stat, utimes, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { asText, isDict, listOrEmpty } from '../../core/values.ts';
import { limited } from '../../core/limited.ts';
import { ifThere } from '../../files/ifThere.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import { smallJpeg } from '../../files/smallJpeg.ts';
import { ensureFolder, replaceFile } from '../../files/wholeFile.ts';
import { hasExtension, IMAGE_EXTS } from '../../core/mediaExtensions.ts';
import type { ThumbWish } from '../types.ts';

/** Small JPEGs of the film's pictures, so that boards of hundreds of shots need not decode the masters. */

const THUMBS = '.thumbs';
const EDGE = 512;
const QUALITY = 78;
const AT_ONCE = 6;

/** Shared by all requests: the board sends one at every redraw. */
const beingMade = new Map<string, Promise<void>>();

export function _thumbPaths(folder: string, src: string): { masterAbs: string; thumbAbs: string; thumbRel: string } {
  const thumbRel = `${THUMBS}/${createHash('md5').update(src).digest('hex').slice(0, 12)}.jpg`;
  return { masterAbs: resolve(folder, src), thumbAbs: join(folder, thumbRel), thumbRel };
}

async function makeThumb(masterAbs: string, thumbAbs: string, masterTime: number): Promise<void> {
  // Dated before the picture is read: one saved meanwhile is newer. A camera's clock may run ahead of ours.
  const time = new Date(Math.max(Date.now(), masterTime + 1));
  const bytes = await smallJpeg(masterAbs, EDGE, QUALITY);
  await replaceFile(thumbAbs, async (path) => {
    await writeFile(path, bytes);
    await utimes(path, time, time);
  });
}

/** Brings the thumbnail of a picture up to date and answers its place in the project, with its version. */
async function ensureThumb(folder: string, src: string): Promise<string> {
  const { masterAbs, thumbAbs, thumbRel } = _thumbPaths(folder, src);
  const [master, thumb] = await Promise.all([stat(masterAbs), ifThere(stat(thumbAbs))]);
  const versioned = ({ mtimeMs }: Stats): string => `${thumbRel}?v=${Math.trunc(mtimeMs)}`;
  // A power cut may leave an empty file.
  if (thumb?.size && thumb.mtimeMs >= master.mtimeMs) return versioned(thumb);
  let made = beingMade.get(thumbAbs);
  if (!made) {
    made = makeThumb(masterAbs, thumbAbs, master.mtimeMs).finally(() => beingMade.delete(thumbAbs));
    beingMade.set(thumbAbs, made);
  }
  await made;
  return versioned(await stat(thumbAbs));
}

const hasThumb = (item: unknown): item is ThumbWish =>
  isDict(item) && typeof item.src === 'string' && !/^(data|https?):/i.test(item.src) && hasExtension(item.src, IMAGE_EXTS);

/** The thumbnails of all pictures that can be read, by the ids they were asked for with. */
export async function ensureThumbs(folder: string, items: unknown, passOver: (path: string) => boolean): Promise<Record<string, string>> {
  const wishes = listOrEmpty(items).filter(hasThumb);
  const thumbs: [string, string][] = [];
  // Where a link leads out of the film, the thumbnails there may be those of another.
  const hasPlace = async (): Promise<boolean> => isReallyWithin(folder, await ensureFolder(join(folder, THUMBS)));
  if (!wishes.length || !(await hasPlace().catch(() => false))) return {};
  const inTurn = limited(AT_ONCE);
  const one = async ({ id, src }: ThumbWish): Promise<void> => {
    if (!passOver(_thumbPaths(folder, src).masterAbs)) thumbs.push([asText(id), await ensureThumb(folder, src)]);
  };
  // A picture that is gone or broken shows as it is; the others get their thumbnails.
  await Promise.allSettled(wishes.map((wish) => inTurn(() => one(wish))));
  return Object.fromEntries(thumbs);
}
