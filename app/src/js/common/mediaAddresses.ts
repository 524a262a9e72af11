import { spelledForPages } from '../../../core/address.ts';
import { forwardSlashes } from '../../../core/fileNames.ts';
import { isDict, textOrEmpty } from '../../../core/values.ts';

/** What a shot knows of its picture; `_cv` changes with every new file, so that the page loads it anew. */
export type Pictured = { src?: unknown; _cv?: number; _thumb?: string };

/** Half a surrogate pair, which file names may hold, cannot be encoded. */
const encodePath = (path: string): string =>
  encodeURI(path.replace(/\p{Surrogate}/gu, '\uFFFD')).replaceAll('#', '%23').replaceAll('?', '%3F');

/** Where the page loads an absolute path from. */
export function assetUrl(path: unknown): string {
  const text = textOrEmpty(path);
  if (text === '' || /^(data|blob|https?):/i.test(text)) return text;
  const isAddress = /^(zemro|file):/i.test(text);
  return spelledForPages(
    isAddress ? text.replace(/^file:\/{2,3}/i, 'zemro://asset/') : `zemro://asset/${encodePath(forwardSlashes(text))}`,
  );
}

/** Thumbnails are named with their version, so that the browser may keep them. */
const VERSIONED = /^(\.thumbs\/\w+\.jpg)\?v=(\d+)$/;

const isPictured = (value: unknown): value is Pictured => isDict(value) && 'src' in value;

/** Where the page loads a film's stored path from, or a shot's picture in its latest version. */
export function toSrc(srcOrShot: unknown, projectFolder: string): string {
  const { src, _cv } = isPictured(srcOrShot) ? srcOrShot : { src: srcOrShot };
  const given = textOrEmpty(isDict(src) ? src.path : src);
  const [, path = given, version = _cv] = VERSIONED.exec(given) ?? [];
  const isRelative = !/^([a-z]:|[\\/]|(data|blob|https?|zemro|file):)/i.test(path);
  if (path === '' || (isRelative && !projectFolder)) return '';
  const address = assetUrl(isRelative ? `${projectFolder}/${forwardSlashes(path)}` : path);
  if (!version || /^(data|blob|https?):/i.test(path)) return address;
  return `${address}${address.includes('?') ? '&' : '?'}v=${version}`;
}

/** The small picture of a shot's card, or the still until there is one. */
export const toThumbSrc = (shot: Pictured, projectFolder: string): string =>
  toSrc(shot._thumb ? { ...shot, src: shot._thumb } : shot, projectFolder);
