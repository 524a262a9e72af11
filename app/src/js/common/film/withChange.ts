import type { Project } from '../../../../project/records.ts';
import { snapshot } from '../../../../project/snapshot.ts';
import { mergeFilms } from './mergeFilms.ts';

/** How the film is looked at is nothing to take back. */
function lookedAtAs<T extends Project>(now: T, film: T): T {
  const folded = new Map(now.acts.map(({ id, collapsed }) => [id, collapsed]));
  const acts = film.acts.map((act) => ({ ...act, collapsed: folded.get(act.id) ?? act.collapsed }));
  return snapshot({ ...film, acts, workspace: now.workspace }, now);
}

/** The film as it is now with one change more, made or taken back; what others have made of the same since then stays. */
export const withChange = <T extends Project>(now: T, from: T, to: T): T => lookedAtAs(now, mergeFilms(from, now, to));
