import { shotPlaces } from './boardOrder.ts';
import { same } from './merge.ts';
import { newShot } from './newShot.ts';
import type { Act, Project } from './records.ts';

/** The act of a film's only shot, as long as that holds nothing but its code: many a film is begun with one to write into. */
export function unwrittenAct(project: Pick<Project, 'acts'>): Act | undefined {
  const [first, ...others] = shotPlaces(project);
  if (!first || others.length) return undefined;
  // Whoever closes its editor with SAVE has chosen its cast, though nobody is in it.
  const { id, code, status, model, castLocked } = first.shot;
  return same(first.shot, newShot({ id, code, status, model, castLocked })) ? first.act : undefined;
}
