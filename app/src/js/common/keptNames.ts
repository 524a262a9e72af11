/**
 * What the browser keeps of a film until it is in the film's folder. Folders are renamed, and another film may lie there
 * by the next visit: so it is kept by the film's id and by its folder, since copies of a film share their id.
 */
const KINDS = ['unsaved', 'draft', 'script', 'breakdown'] as const;
type Kind = (typeof KINDS)[number];

export type OfFilm = { id?: string; folder: string };

export const keptName = (kind: Kind, { id, folder }: OfFilm): string => `zemro-${kind} ${id ? `${id} ` : ''}${folder}`;

/** A folder's path is told from an id by its slash, whichever way that leans. */
const NAME = new RegExp(String.raw`^zemro-(${KINDS.join('|')}) (?:([\w-]+) )?(\S*[\\/][^]*)$`);

export const isOfFilm = (name: string): boolean => NAME.test(name);

/** Which of the names belong to this film though they are called otherwise; `isGone` tells of a folder whether its film has left it. */
export function strayNames(names: readonly string[], film: OfFilm, isGone: (folder: string) => boolean): { name: string; kind: Kind }[] {
  return names.flatMap((name) => {
    const [, kind, id, folder = ''] = NAME.exec(name) ?? [];
    if (!kind || names.includes(keptName(kind as Kind, film))) return [];
    const isOwn = id ? id === film.id && folder !== film.folder && isGone(folder) : folder === film.folder;
    return isOwn && name !== keptName(kind as Kind, film) ? [{ name, kind: kind as Kind }] : [];
  });
}
