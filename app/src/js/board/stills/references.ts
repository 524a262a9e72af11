import { characterFinder } from '../../../../film/cast/castTags.ts';
import type { Character, Project, Shot } from '../../../../project/records.ts';

export function castOf({ characters }: Pick<Project, 'characters'>, shot: Shot): Character[] {
  const find = characterFinder(characters);
  return [...new Set(shot.characters.flatMap((tag) => find(tag) ?? []))];
}

/** How many pictures a shot has to show a model: the photos of its cast and its own references. */
export const attachedRefs = (film: Pick<Project, 'characters'>, shot: Shot): number =>
  castOf(film, shot).reduce((count, { references }) => count + references.length, shot.references.length);
