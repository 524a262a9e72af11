/** The part of a path after its last separator, whichever system wrote it. */
export const lastPathPart = (path: string): string => path.split(/[\\/]/).at(-1) ?? '';

/** A path as pages and project files hold it. Where paths begin with a slash, a backslash is a part of names. */
export const forwardSlashes = (path: string): string => (path.startsWith('/') ? path : path.replaceAll('\\', '/'));

/** The extension of a path with its dot, in lower case; empty when there is none. */
export function extensionOf(path: string): string {
  const name = lastPathPart(path);
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot).toLowerCase() : '';
}

export function withoutExtension(path: string): string {
  const name = lastPathPart(path);
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(0, dot) : name;
}

/** The start of a new media file's name, from whatever the source was called. */
export const mediaBaseName = (name: string, limit: number): string =>
  name.toLowerCase().replace(/[^a-z0-9_-]/g, '_').slice(0, limit);

/** Without what some systems forbid in names. */
export const allowedInNames = (text: string): string => text.replace(/[<>:"|?*\\/\p{Cc}]/gu, '_');

/** The name of a film in those of what is exported of it. */
export const exportName = (film: string): string => film.replace(/[^\p{L}\p{M}\p{N}_-]+/gu, '_');

/** The start of a text that takes no more than so many bytes, as disks measure names. */
export const startInBytes = (text: string, most: number): string => text.slice(0, new TextEncoder().encodeInto(text, new Uint8Array(most)).read);

/** Today's date, as the names of exported files carry it. */
export const dayStamp = (): string => new Date().toISOString().slice(0, 10);

/** The n-th attempt at a name that may be taken: "name.png", "name_2.png", "name_3.png" … */
export const numberedName = (base: string, n: number, extension = ''): string =>
  `${base}${n > 1 ? `_${n}` : ''}${extension}`;

/** A picture's name, cut where a number may go in: the last part tells which view of a place or a person it is. */
export function aroundNumber(name: string): [start: string, end: string] {
  const [view = ''] = /(?<=.)_[^_]*$/.exec(withoutExtension(name)) ?? [];
  const end = view + name.slice(withoutExtension(name).length);
  return [name.slice(0, name.length - end.length), end];
}

export function freeName(isTaken: (name: string) => boolean, base: string, extension = ''): string {
  for (let n = 1; ; n++) {
    const name = numberedName(base, n, extension);
    if (!isTaken(name)) return name;
  }
}

/** A new name for each that is taken, which neither it nor any of the other names has. */
export function namesApart(taken: readonly string[], others: readonly string[]): Map<string, string> {
  const known = new Set([...taken, ...others]);
  const renamed = new Map<string, string>();
  for (const name of new Set(taken)) {
    const free = freeName((candidate) => known.has(candidate), name);
    renamed.set(name, free);
    known.add(free);
  }
  return renamed;
}

/** Whether a path names its drive, share or root, whichever system it was written on. */
export const isAbsolutePath = (path: string): boolean => /^([\\/]|[a-z]:[\\/])/i.test(path);
