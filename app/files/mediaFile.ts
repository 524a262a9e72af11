import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import { HEAD } from '../core/modelHead.ts';
import { PICTURE, SOUND } from './contents.ts';
import { isFile } from './exists.ts';
import { readHead } from './regularFile.ts';

type Kind = { endings: RegExp; isIn: (head: Buffer) => boolean };

/** Pictures that the window does not show: photographs of phones, and scans. */
const isPhotograph = (head: Buffer): boolean =>
  /^(.{4}ftyp(hei[cmsx]|hev[cmsx]|mif1|msf1)|II[*+]\0|MM\0[*+])/s.test(head.toString('latin1'));

const CLIPS = 'mp4|m4v|mov|webm|mkv|avi|mpe?g|m?ts|m2ts|flv|wmv|asf|ogv|3gp|gif';

const KINDS = Object.freeze({
  picture: {
    endings: /\.(png|jpe?g|jfif|webp|gif|bmp|tiff?|avif|hei[cf])$/i,
    isIn: (head) => PICTURE.isIn(head) || isPhotograph(head),
  },
  // Clips begin in as many ways as sounds, and never as text does either: a list of other clips is one.
  clip: { endings: RegExp(String.raw`\.(${CLIPS})$`, 'i'), isIn: SOUND.isIn },
  /** Also that of a clip. */
  sound: { endings: RegExp(String.raw`\.(mp3|wav|ogg|oga|opus|m4a|aac|flac|aiff?|wma|weba|${CLIPS})$`, 'i'), isIn: SOUND.isIn },
  /** A colour table. */
  table: { endings: /\.cube$/i, isIn: (head) => !head.includes(0) },
} satisfies Record<string, Kind>);

export type MediaKind = keyof typeof KINDS;

/** Tells whether a path, seen from this folder, leads to a picture. */
export const isPictureIn =
  (folder: string) =>
  async (path: string): Promise<boolean> =>
    (await mediaFile(folder, path, 'picture')) !== undefined;

/**
 * Where a file lies that a film, a model or an agent names, seen from the film's folder; nothing unless it is an
 * ordinary file which ends and begins like one of these kinds, wherever links lead.
 *
 * Films are handed on, so a name in one may lead to anything its reader has: a key named as a thumbnail, or a link to
 * one with the name of a picture. Whatever is read, sent or copied by such a name is asked for here first. Media may lie
 * outside the film, and its folders on another disk: many a user's do. Before one is deleted, ask `isReallyWithin`.
 */
export async function mediaFile(folder: string, named: unknown, ...kinds: readonly MediaKind[]): Promise<string | undefined> {
  if (typeof named !== 'string' || !named) return undefined;
  const path = resolve(folder, named);
  // First of all: this asks no stranger's server, and opens no pipe.
  if (!(await isFile(path))) return undefined;
  try {
    const real = await realpath(path);
    const possible = kinds.map((kind): Kind => KINDS[kind]).filter(({ endings }) => endings.test(real));
    const head = possible.length ? await readHead(real, HEAD) : undefined;
    return head && possible.some(({ isIn }) => isIn(head)) ? path : undefined;
  } catch {
    // Gone since, or not this user's to read.
    return undefined;
  }
}
