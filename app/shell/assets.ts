import { createReadStream } from 'node:fs';
import { posix, win32 } from 'node:path';
import { messageOf } from '../core/answers.ts';
import { extensionOf } from '../core/fileNames.ts';
import { ZEMRO_MIME } from '../core/mediaTypes.ts';
import { fileSize } from '../files/exists.ts';
import type { AssetAnswer, AssetRequest } from '../platform/window.ts';

/** An SVG picture may hold scripts; shown as a page of its own, it must not run them in the studio's name. */
const HARMLESS = { 'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox", 'X-Content-Type-Options': 'nosniff' };

/** A board shows hundreds of these at every opening; another picture comes with another version. */
const VERSIONED_THUMB = /\/\.thumbs\/\w+\.jpg\?v=\d+$/;

const FORBIDDEN: AssetAnswer = { status: 403, headers: { 'Content-Type': 'text/plain' }, body: 'Forbidden' };

/** The file an address behind `/asset` means: a drive, a network share, or a place below the root. */
export function assetPath(address: string, system: NodeJS.Platform): string {
  const path = decodeURIComponent(address);
  if (system !== 'win32') return posix.normalize(path.replace(/^\/+/, '/'));
  if (/^\/[a-z]:[\\/]/i.test(path)) return win32.normalize(path.slice(1));
  if (/^\/{2,}[^/]/.test(path)) return win32.normalize(`\\\\${path.replace(/^\/+/, '')}`);
  return win32.normalize(path.replace(/^\/+/, '/'));
}

type Range = { start: number; end: number };

/** The bytes a `Range` header asks for; null when it names none, 'none' when it names none that exist. */
export function readRange(header: string | undefined, size: number): Range | 'none' | null {
  const [, first, last] = /bytes=(\d*)-(\d*)/.exec(header ?? '') ?? [];
  if (!first && !last) return null;
  const start = first ? Number(first) : size - Math.min(Number(last), size);
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start < size && start <= end ? { start, end } : 'none';
}

type Place = { program: string; system: NodeJS.Platform };

export async function serveAsset({ path, range }: AssetRequest, { program, system }: Place): Promise<AssetAnswer> {
  try {
    const address = path.replace(/[?#].*$/, '');
    if (address.startsWith('/app/')) return await serveLibrary(decodeURIComponent(address.slice('/app'.length)), program);
    return await serveMedia(assetPath(address.slice('/asset'.length), system), range, system, VERSIONED_THUMB.test(path));
  } catch (error) {
    return { status: 500, headers: { 'Content-Type': 'text/plain' }, body: `Asset error: ${messageOf(error)}` };
  }
}

async function serveMedia(path: string, range: string | undefined, system: NodeJS.Platform, staysSame: boolean): Promise<AssetAnswer> {
  const type = ZEMRO_MIME[extensionOf(path).slice(1)];
  const { isAbsolute } = system === 'win32' ? win32 : posix;
  const size = type && isAbsolute(path) && !path.includes('\0') ? await fileSize(path) : null;
  if (size === null) return FORBIDDEN;
  const caching = staysSame && { 'Cache-Control': 'private, max-age=31536000, immutable' };
  const headers = { ...HARMLESS, ...caching, 'Content-Type': type!, 'Accept-Ranges': 'bytes' };
  const wanted = readRange(range, size);
  if (wanted === 'none') return { status: 416, headers: { 'Content-Range': `bytes */${size}` } };
  if (!wanted) return { status: 200, headers: { ...headers, 'Content-Length': size }, body: createReadStream(path) };
  const { start, end } = wanted;
  return {
    status: 206,
    headers: { ...headers, 'Content-Length': end - start + 1, 'Content-Range': `bytes ${start}-${end}/${size}` },
    body: createReadStream(path, { start, end }),
  };
}

/** The 3D library's modules, and nothing else of the program. */
async function serveLibrary(path: string, program: string): Promise<AssetAnswer> {
  const library = posix.normalize(`${program.replaceAll('\\', '/')}/node_modules/three/`);
  const file = posix.normalize(`${program.replaceAll('\\', '/')}/${path.replace(/^\/+/, '')}`);
  const allowed = file.startsWith(library) && /\.m?js$/i.test(file) && !file.includes('\0');
  const size = allowed ? await fileSize(file) : null;
  if (size === null) return FORBIDDEN;
  return {
    status: 200,
    headers: { 'Content-Type': 'text/javascript; charset=utf-8', 'Content-Length': size },
    body: createReadStream(file),
  };
}
