/*
 * Turns the scope an agent sends into the shots a paid run covers. Without a list, the film's
 * shots are filtered by a test the caller passes in, such as one of the three predicates here; a
 * list of ids is looked up on the board instead.
 */
import { z } from 'zod';
import { asText } from '../core/values.ts';
import { shotHasLine } from '../film/shots/paidWork.ts';
import { voNeedsGen } from '../film/speech/recordings.ts';
import { boardShots } from '../project/boardOrder.ts';
import { shotsOfFilm } from '../project/film-order.ts';
import type { Project, Shot } from '../project/records.ts';

/** Which shots a paid run covers. */

export const scopeSchema = z
  .union([z.enum(['missing', 'all']), z.array(z.string())])
  .optional()
  .describe('"missing" (default): only shots that lack it; "all"; or a list of shot ids (ids, not codes).');

export const needsImage = ({ src }: Shot): boolean => !src;
export const needsVideo = ({ video }: Shot): boolean => !video;
export const needsVoice = (shot: Shot): boolean => shotHasLine(shot) && voNeedsGen(shot);

export function resolveScope(project: Project, scope: unknown, needsIt: (shot: Shot) => boolean): Shot[] {
  const shots = boardShots(project);
  // Whatever is neither a list nor "all", undefined included, counts as "missing".
  if (!Array.isArray(scope)) return shotsOfFilm(project).filter((shot) => scope === 'all' || needsIt(shot));
  const wanted = new Set(scope.map(asText));
  const known = new Set(shots.map(({ id }) => id));
  const unknown = [...wanted].filter((id) => !known.has(id));
  // One unknown id refuses the whole order, so nothing is bought for half a list.
  if (unknown.length) throw new Error(`Unknown shot id(s): ${unknown.join(', ')}. Pass each shot’s id, not its code: zemro_list_shots tells both.`);
  // Named shots are taken even if they lack nothing, once each and in board order: ['b', 'a', 'b']
  // gives a, b if a stands first. An empty list gives none.
  return shots.filter(({ id }) => wanted.has(id));
}
